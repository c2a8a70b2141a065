/** What went wrong inside. Only the error itself: requests and records hold what is nobody's business. */
export const log = (where: string, error: unknown): void => console.error(`${where}:`, error instanceof Error ? error.stack : typeof error)
