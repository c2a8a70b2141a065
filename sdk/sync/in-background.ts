import { TavrikError } from '#shared/errors/errors'
import { isQuotaExceededError } from '#shared/errors/quota-exceeded'
import { ReplacedStoreError } from '../storage/offline-database'

/** People hear of these elsewhere, and what failed is done when they are over, or by the store that took over. */
const isKnown = (error: unknown) =>
  isQuotaExceededError(error) ||
  error instanceof ReplacedStoreError ||
  (error instanceof TavrikError && (error.key === 'NOT_AVAILABLE_OFFLINE' || error.key === 'UNAUTHENTICATED'))

/** For what nobody waits for. */
export function inBackground(run: () => Promise<unknown>): void {
  void run().catch(error => {
    if (!isKnown(error)) throw error
  })
}
