/**
 * Changes that the store has not confirmed when their page goes. A store that lives in the page goes with it, and no
 * database answers any more: so they are written down in one step, and the next page asks for them again. The store
 * knows what it has already.
 */
import { findAction } from '#contract/define'
import type { StoreRequest } from '#contract/store'
import { fromBase64, toBase64 } from '#shared/documents/base64'
import { isGuestFrame } from '#shared/people/guest-frame'
import { createUUID } from '#shared/utils/random'
import { holdsFile } from './copy-files'

const prefix = 'tavrik-unanswered '
const own = prefix + createUUID()

const isOfDocument = (request: StoreRequest) =>
  request.type === 'commandRequest' && request.function === 'updateDocument'

/**
 * Of somebody who is known, since another one may sign in before it is read. Which actions carry a secret is known of all
 * where the store lives in the page. Elsewhere those that are not known are left out.
 */
function isToKeep(request: StoreRequest): boolean {
  if (isOfDocument(request)) return Boolean((request as { params: { userUuid?: string } }).params.userUuid)
  if (request.type !== 'dispatchRequest' || !request.userUuid) return false
  const { action, payload, captcha, transactionId, dependentOnTransactionId, waitForServerResponse } = request.params
  const described = findAction(action)
  const hasSecrets = captcha || Object.values(described?.payload ?? {}).some(({ isSecret }) => isSecret)
  // A part of a transaction must not be carried out, and whoever waits for the server has heard of no success.
  const isWhole = !transactionId && !dependentOnTransactionId && !waitForServerResponse
  return described !== undefined && !hasSecrets && isWhole && !holdsFile(payload)
}

/** In place of what this page has left before. */
export function leaveUnanswered(requests: readonly StoreRequest[]): void {
  if (isGuestFrame()) return
  const kept = requests.filter(isToKeep)
  try {
    if (kept.length)
      localStorage.setItem(
        own,
        JSON.stringify(kept, (_, value) => (value instanceof Uint8Array ? toBase64(value) : value)),
      )
    else localStorage.removeItem(own)
  } catch (error) {
    console.error('What was not saved yet could not be written down', error)
  }
}

/** What pages before this one have left, which is this page's from now on. */
export function takeUnanswered(): StoreRequest[] {
  if (isGuestFrame()) return []
  try {
    const keys = Object.keys(localStorage).filter(key => key.startsWith(prefix) && key !== own)
    return keys.flatMap(key => {
      const requests: StoreRequest[] = JSON.parse(localStorage.getItem(key) ?? '[]')
      localStorage.removeItem(key)
      return requests.map(request => {
        if (!isOfDocument(request)) return request
        const { params } = request as unknown as { params: { update: string } }
        return { ...request, params: { ...params, update: fromBase64(params.update) } } as StoreRequest
      })
    })
  } catch {
    // This browser was told to keep nothing.
    return []
  }
}
