import { type TextKey, text } from '#client/core'
import type { ErrorKey } from '#shared/errors'
import { TavrikError } from '#shared/errors'

const sentences: Partial<Record<ErrorKey, TextKey>> = {
  PASSWORD_MISMATCH: 'ACCOUNT.ERRORS.WRONG_PASSWORD',
  TWO_FA_INVALID_TOKEN: 'ACCOUNT.ERRORS.WRONG_CODE',
  PASSWORD_CHECK_FAILED: 'ACCOUNT.ERRORS.WEAK_PASSWORD',
  PASSWORD_BLACKLISTED: 'ACCOUNT.ERRORS.KNOWN_PASSWORD',
  API_LIMIT_EXCEEDED: 'ACCOUNT.ERRORS.TOO_MANY_ATTEMPTS',
  RESOURCE_ALREADY_EXISTS: 'ACCOUNT.ERRORS.ADDRESS_TAKEN',
  HASH_INVALID: 'ACCOUNT.ERRORS.LINK_ENDED',
  TIMESTAMP_INVALID: 'ACCOUNT.ERRORS.LINK_ENDED',
  NOT_AVAILABLE_OFFLINE: 'ACCOUNT.ERRORS.OFFLINE',
}

/** What went wrong, in a sentence that says what to do. What only the server can explain stands in its own words. */
export function sayError(thrown: unknown): string {
  const error = TavrikError.from(thrown)
  const sentence = sentences[error.key]
  if (sentence) return text(sentence)
  return error.key === 'UNKNOWN_ERROR' ? text('ACCOUNT.ERRORS.NO_ANSWER') : error.description || error.message
}
