import { isQuotaExceededError } from '#shared/quota-exceeded'
import { OfflineError } from '../transport/tavrik-fetch'

/** Nobody waits for it. Without a connection or room on the device it is left for the next time, and people know of both. */
export function inBackground(run: () => Promise<unknown>): void {
  void run().catch(error => {
    if (!(error instanceof OfflineError) && !isQuotaExceededError(error)) throw error
  })
}
