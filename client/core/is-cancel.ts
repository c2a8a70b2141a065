import { TavrikError } from '#shared/errors/errors'

/**
 * Whether a promise was rejected because the user left a dialog or a newer request took its place. Everything else is a
 * failure, which the caller shows or throws on.
 */
export const isCancel = (reason: unknown): boolean => !(reason instanceof Error) || reason.name === 'AbortError'

/** For `.catch()`: a dialog that the user left needs no answer, and a failure stays one. */
export function ignoreCancel(reason: unknown): void {
  if (!isCancel(reason)) throw reason
}

/**
 * Begins something that nobody waits for: a change, a dialog. The store tells people of a `TavrikError`, so that one
 * needs no answer here, nor does a dialog that they left. Anything else is a fault of ours, and is reported.
 */
export function carryOut(work: Promise<unknown> | null | undefined): void {
  work?.catch(reason => {
    if (!isCancel(reason) && !(reason instanceof TavrikError)) reportError(reason)
  })
}
