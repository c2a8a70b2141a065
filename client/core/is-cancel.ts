/**
 * Whether a promise was rejected because the user left a dialog or a newer request took its place. Everything else is a
 * failure, which the caller shows or throws on.
 */
export const isCancel = (reason: unknown): boolean => !(reason instanceof Error) || reason.name === 'AbortError'

/** For `.catch()`: a dialog that the user left needs no answer, and a failure stays one. */
export function ignoreCancel(reason: unknown): void {
  if (!isCancel(reason)) throw reason
}
