import { ObservableValue, type TextKey, text } from '#client/core'
import { describeError } from '#client/shell'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { isEmailAddress } from '#shared/text/email-address'
import { isPasswordAllowed } from '#shared/text/passwords'

type Sentences = Partial<Record<ErrorKey, TextKey>>

const sentences: Sentences = {
  PASSWORD_MISMATCH: 'ACCOUNT.ERRORS.WRONG_PASSWORD',
  TWO_FA_INVALID_TOKEN: 'ACCOUNT.ERRORS.WRONG_CODE',
  PASSWORD_CHECK_FAILED: 'PASSWORD_REQUIREMENTS',
  PASSWORD_BLACKLISTED: 'ACCOUNT.ERRORS.KNOWN_PASSWORD',
  API_LIMIT_EXCEEDED: 'ACCOUNT.ERRORS.TOO_MANY_ATTEMPTS',
  RESOURCE_ALREADY_EXISTS: 'ACCOUNT.ERRORS.ADDRESS_TAKEN',
  HASH_INVALID: 'ACCOUNT.ERRORS.LINK_USED',
  TIMESTAMP_INVALID: 'ACCOUNT.ERRORS.LINK_ENDED',
  NOT_AVAILABLE_OFFLINE: 'ACCOUNT.ERRORS.OFFLINE',
  UNKNOWN_ERROR: 'ACCOUNT.ERRORS.NO_ANSWER',
}

/**
 * In this tab somebody has registered this address. The password that was chosen here holds only if the link is opened in
 * this browser, too.
 */
export const registeredHereKey = 'tavrik.register.email.sent'

/** What went wrong, in a sentence that says what to do. What only the server can explain stands in its own words. */
export function sayError(thrown: unknown, own: Sentences = {}): string {
  const error = TavrikError.from(thrown)
  const seconds = Number(error.details?.[0]?.retryAfter)
  if (error.key === 'API_LIMIT_EXCEEDED' && seconds)
    return text('ACCOUNT.ERRORS.TOO_MANY_ATTEMPTS_FOR', { minutes: Math.ceil(seconds / 60) })
  // Not our server said so, but what stands before it: it may let people register from the office only.
  if (error.key === 'UNKNOWN_ERROR' && error.details?.[0]?.status === '403') return text('ACCOUNT.ERRORS.NOT_FROM_HERE')
  if (error.details?.[0]?.reason === 'diskFull') return text('ACCOUNT.ERRORS.SERVER_FULL')
  const sentence = own[error.key] ?? sentences[error.key]
  return sentence ? text(sentence) : describeError(error)
}

/** Keeps why the last attempt of a form failed. It is put into words while it is drawn, so it follows the language. */
export function makeAttempts(own?: Sentences) {
  const failure$ = ObservableValue<TavrikError | undefined>(undefined)
  return {
    failure$,
    async attempt(step: () => Promise<unknown>): Promise<void> {
      failure$.setValue(undefined)
      await step().catch(error => failure$.setValue(TavrikError.from(error)))
    },
    sayProblem: (): string | undefined => failure$.getValue() && sayError(failure$.getValue(), own),
  }
}

export const emailError = (email: string): string | undefined =>
  isEmailAddress(email.trim()) ? undefined : text('REGISTER.ERROR_MESSAGES.EMAIL_INVALID')
export const passwordError = (password: string): string | undefined =>
  isPasswordAllowed(password) ? undefined : text('PASSWORD_REQUIREMENTS')
