import { OfflineError } from '../transport/tavrik-fetch'

/** Nobody waits for it. Without a connection it is left for the next time. */
export function inBackground(run: () => Promise<unknown>): void {
  void run().catch(error => {
    if (!(error instanceof OfflineError)) throw error
  })
}
