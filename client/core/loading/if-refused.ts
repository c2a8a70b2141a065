import { TavrikError } from '#shared/errors/errors'
import { hasAnswer } from './retry-when-connected'

/**
 * For `.catch()`: what those get who may not see it, or for whom it is gone. That is an answer; any other failure goes on.
 */
export const ifRefused =
  <T>(instead: T) =>
  (error: unknown): T => {
    if (hasAnswer(TavrikError.from(error))) return instead
    throw error
  }
