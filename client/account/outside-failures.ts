import { type TextKey, text } from '#client/core'
import { describeError, nameError } from '#client/shell'
import { type ErrorKey, errorKeyOf, TavrikError } from '#shared/errors/errors'

const sentences: Partial<Record<ErrorKey, TextKey>> = {
  HASH_INVALID: 'ACCOUNT.LOGIN.LINK_USED',
  NOT_FOUND: 'SSO.ERRORS.NO_ACCOUNT',
  NOT_ELIGIBLE: 'SSO.ERRORS.OTHER_ACCOUNT',
  RESOURCE_ALREADY_EXISTS: 'SSO.ERRORS.ADDRESS_TAKEN',
  FORBIDDEN_BY_ORGANIZATION: 'SSO.ERRORS.NOT_ALLOWED',
  FORBIDDEN: 'SSO.ERRORS.OFF',
  OAUTH_REQUEST_EXPIRED: 'SSO.ERRORS.LATE',
  SAML_INVALID_SIGNATURE: 'SSO.ERRORS.REFUSED',
  UNKNOWN_ERROR: 'SSO.ERRORS.FAILED',
}

/** Why signing in elsewhere has failed. What only whoever set it up can mend stands in the error's own words. */
export function sayOutsideFailure(errorCode: string): string {
  const key = errorKeyOf(errorCode)
  const sentence = sentences[key]
  if (sentence) return text(sentence)
  const error = new TavrikError(key)
  return `${nameError(error)}: ${describeError(error)}`
}
