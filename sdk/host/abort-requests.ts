/**
 * Lets a newer load take the place of an older one under the same key. Nothing is broken off from outside: the older
 * one asks between its steps whether anybody still waits for it.
 */
import type { AbortRequestService } from '../interfaces'

class AbortError extends Error {
  override name = 'AbortError'
}

export function makeAbortRequestService(): AbortRequestService {
  const latest = new Map<string, symbol>()
  return {
    start({ name, abortKey }) {
      const request = Symbol(name)
      if (abortKey) latest.set(abortKey, request)
      const isLatest = () => !abortKey || latest.get(abortKey) === request
      return {
        wasAborted: () => !isLatest(),
        getAbortError: () => new AbortError(`${name} was aborted (${abortKey}).`),
        end: () => {
          if (abortKey && isLatest()) latest.delete(abortKey)
        },
      }
    },
    abort: ({ abortKey }) => void latest.delete(abortKey),
    isAbortError: error => error instanceof AbortError,
  }
}
