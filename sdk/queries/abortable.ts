import type { AbortRequestService } from '../interfaces'

/** Runs a load that a later one under the same key ends. `check` throws once that has happened. */
export async function runAbortable<T>(
  service: AbortRequestService,
  named: Parameters<AbortRequestService['start']>[0],
  run: (check: () => void) => Promise<T>,
): Promise<T> {
  const request = service.start(named)
  try {
    return await run(() => {
      if (request.wasAborted()) throw request.getAbortError()
    })
  } finally {
    request.end()
  }
}

/** Lets messages in, such as the load that takes this one's place: but only after a while, since timers are slow. */
export function makeBreather(): () => Promise<void> {
  let since = performance.now()
  return async () => {
    if (performance.now() - since < 8) return
    await new Promise(resolve => setTimeout(resolve))
    since = performance.now()
  }
}
