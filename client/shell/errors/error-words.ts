/** Errors in the person's language, as far as there are words for them. */
import { type TextKey, text } from '#client/core'
import type { ToastOptions } from '#client/ui'
import type { ActionErrorDetails } from '#contract/store'
import { type ErrorKey, errorKeyOf, TavrikError } from '#shared/errors/errors'

export const nameError = (error: TavrikError): string =>
  error.nameTranslateId ? text(error.nameTranslateId) : error.name
export const describeError = (error: TavrikError): string =>
  error.descriptionTranslateId ? text(error.descriptionTranslateId) : error.description || error.message

export const noSpaceLeft = (): ToastOptions => ({
  type: 'error',
  message: text('STORE.ERROR_MESSAGES.DISC_SPACE_EXCEEDED'),
  showOkayButton: true,
  uniqueKey: 'tavrik-offline-storage-quota-exceeded',
})

/** The table of errors has English words only for some refusals, and those are written for programmers. */
function sayWhy(key: ErrorKey): string {
  const own = `REFUSALS.${key}` as TextKey
  return text(own) === own ? describeError(new TavrikError(key)) : text(own)
}

const sayWhyThemselves: readonly string[] = [
  'STORE.ERROR_MESSAGES.SECRET_NEEDED',
  'STORE.ERROR_MESSAGES.DOCUMENT_GONE',
] satisfies TextKey[]

/** Which change failed, and why where that is known. */
export function getTranslatedErrorMessage({ translateId, translateValues, code }: Partial<ActionErrorDetails>): string {
  const key = errorKeyOf(code)
  const why = key === 'UNKNOWN_ERROR' ? '' : sayWhy(key)
  const isNamed = translateId && !translateId.startsWith('ERRORS.UNKNOWN_ERROR')
  if (!isNamed) return why || text('ERRORS.UNKNOWN_ERROR.DESCRIPTION')
  const what = text(translateId as TextKey, translateValues)
  return sayWhyThemselves.includes(translateId) ? what : `${what} ${why}`.trim()
}

/** Their own name and description say it best. */
const speakForThemselves: readonly ErrorKey[] = [
  'NO_PUBLIC_VIEW_FOUND',
  'NOT_ELIGIBLE',
  'BAD_REQUEST',
  'LIST_IS_MIGRATING',
  'LIST_IS_DEPRECATED',
  'DATABASE_IS_MIGRATING',
  'NOT_AVAILABLE_OFFLINE',
  'OAUTH_REQUEST_EXPIRED',
]

/** Title and text of the dialog for an error after which a screen can't go on. */
export function wordError(
  given: TavrikError,
  { isOnline, address }: { isOnline: boolean; address: string },
): { title: string; text: string } {
  // Where the browser keeps no code of the page, a screen that was never open can't be fetched.
  const error = given.key === 'UNKNOWN_ERROR' && !isOnline ? new TavrikError('NOT_AVAILABLE_OFFLINE') : given
  if (speakForThemselves.includes(error.key)) return { title: nameError(error), text: describeError(error) }
  if (error.key === 'FORBIDDEN') return { title: nameError(error), text: text('ERRORS.FORBIDDEN.DESCRIPTION') }
  if (error.key === 'FEATURE_NOT_SUPPORTED_BY_APP')
    return { title: text('ROUTES.ERROR.NOT_SUPPORTED.TITLE'), text: text('ROUTES.ERROR.NOT_SUPPORTED.TEXT') }
  const title = text('ERRORS.UNKNOWN_ERROR.NAME')
  if (error.key === 'TIMESTAMP_INVALID' || error.key === 'HASH_INVALID') return { title, text: describeError(error) }
  const sentences: Partial<Record<ErrorKey, TextKey>> = {
    NOT_FOUND: isOnline ? 'ERROR_DIALOG.NOT_FOUND' : 'ERROR_DIALOG.NOT_FOUND_OFFLINE',
    UNAUTHENTICATED: 'ERROR_DIALOG.UNAUTHENTICATED',
    // Its description is the short id of the list.
    LIST_IS_UPGRADING: address.includes(`c/${error.description}`)
      ? 'ERROR_DIALOG.LIST_IS_UPGRADING'
      : 'ERROR_DIALOG.OTHER_LIST_IS_UPGRADING',
  }
  return { title, text: text(sentences[error.key] ?? 'ERRORS.UNKNOWN_ERROR.DESCRIPTION') }
}
