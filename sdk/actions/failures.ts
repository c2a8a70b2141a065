/** What becomes of an action whose save failed. */
import type { QueuedAction } from '#contract/store'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { OfflineError } from '../transport/tavrik-fetch'

export type Verdict =
  /** It is sent when the connection is back. */
  | 'wait'
  /** It is sent when its person has signed in again. */
  | 'sign-in'
  /** It is sent again at once. */
  | 'retry'
  /** It stays with its error, until somebody tries again or drops it. */
  | 'keep'
  /** It goes, and its change with it. */
  | 'drop'

const signInErrors: readonly ErrorKey[] = ['SESSION_EXPIRED', 'UNAUTHENTICATED']
/** They would come again. */
const lastingErrors: readonly ErrorKey[] = [
  'API_LIMIT_EXCEEDED',
  'CONTENT_TOO_LARGE',
  'LIST_ELEMENT_DESCRIPTION_TOO_LONG',
  'RESOURCE_ALREADY_EXISTS',
  'DEPENDENCIES_CYCLE',
]

export function judgeFailure(
  action: QueuedAction,
  error: unknown,
  { isOnline, isGuest }: { isOnline: boolean; isGuest: boolean },
): Verdict {
  const { key } = TavrikError.from(error)
  if (error instanceof OfflineError && !isOnline && action.availableOffline) return 'wait'
  if (signInErrors.includes(key) && !isGuest) return 'sign-in'
  // Only asking again tells what became of a request without an answer: so also where the caller shows failures
  // themselves.
  const isRetryOfUse =
    error instanceof OfflineError ? isOnline : !lastingErrors.includes(key) && !action.manualErrorHandling
  if (isRetryOfUse && action.retryCount < 1) return 'retry'
  // Whoever waits and shows the failure themselves still has what was typed.
  if (action.manualErrorHandling && action.waitForServerResponse) return 'drop'
  // Dropping one change would drop its whole transaction.
  return action.failSilently && !action.transactionId ? 'drop' : 'keep'
}

/** Whether the server said that it did nothing. Of an unknown failure nobody knows how far it came. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof TavrikError && !(error instanceof OfflineError) && error.key !== 'UNKNOWN_ERROR'
