let count = 0

/** Tells elements, key listeners and requests of the same kind apart, as long as the page is open. */
export const uniqueName = (kind: string): string => `${kind}-${++count}`
