import { type TavrikError, TavrikErrorCodes } from '#shared/errors/errors'
import { ServicesContext } from '../reactive/contexts'
import { peek } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import type { Services } from '../services'

/** In milliseconds, between two attempts for a request that goes on getting lost. */
const [firstPause, maxPauseMs] = [2000, 120_000]

export type ConnectedStore = Pick<Services['TavrikStore'], 'isOnline$' | 'onConnectionChanged'>

/** Another try would bring the same: they may not see it, or it is gone. */
export const hasAnswer = ({ key }: TavrikError) => [401, 403, 404].includes(TavrikErrorCodes[key].statusCode)

function findStore(scope: Scope): ConnectedStore | undefined {
  const services = scope.find(ServicesContext)
  return services?.has('TavrikStore') ? services.get('TavrikStore') : undefined
}

/**
 * Asks again for what could not be loaded, once the connection is back. A single request can get lost while it stays, or
 * meet a fault of the server: for that one each later check counts, too. Services whose scope finds no others name the
 * store.
 */
export function retryWhenConnected(
  scope: Scope,
  findErrors: () => readonly TavrikError[],
  retry: () => void,
  store = findStore(scope),
): void {
  if (!store) return
  let wasOnline = peek(store.isOnline$)
  let pause = firstPause
  let earliest = 0
  const stop = store.onConnectionChanged(({ onLine }) => {
    const isBack = onLine && !wasOnline
    wasOnline = onLine
    if (!onLine) return
    const errors = findErrors().filter(error => !hasAnswer(error))
    if (!errors.length) {
      pause = firstPause
      return
    }
    const now = Date.now()
    // Any other refusal stands while the server is the same.
    const mayPass = errors.some(({ key }) => TavrikErrorCodes[key].statusCode >= 500)
    if (!isBack && (!mayPass || now < earliest)) return
    earliest = now + pause
    pause = Math.min(pause * 2, maxPauseMs)
    retry()
  })
  scope.own(stop)
}
