/** What went wrong inside. Only the error itself: requests and records hold what is nobody's business. */
export const log = (where: string, error: unknown): void =>
  console.error(`${where}:`, error instanceof Error ? error.stack : typeof error)

/** Something that whoever starts the server can set right: the message alone is enough. */
export class SetupError extends Error {}
