import { findService, peek, type Scope, type Services } from '#client/core'
import { type TavrikError, TavrikErrorCodes } from '#shared/errors/errors'

/** In milliseconds, between two attempts for a request that goes on getting lost. */
const [firstPause, maxPauseMs] = [2000, 120_000]

type ConnectedStore = Pick<Services['TavrikStore'], 'isOnline$' | 'onConnectionChanged'>

/** Another try would bring the same: they may not see it, or it is gone. */
export const hasAnswer = ({ key }: TavrikError) => [401, 403, 404].includes(TavrikErrorCodes[key].statusCode)

/**
 * Asks again for what could not be loaded, once the connection is back. A single request can get lost while it stays:
 * for that one each later check counts, too. Services whose scope finds no others name the store.
 */
export function retryWhenConnected(
  scope: Scope,
  findErrors: () => readonly TavrikError[],
  retry: () => void,
  store: ConnectedStore | undefined = findService(scope, 'TavrikStore'),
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
    const wasLost = errors.some(({ key }) => key === 'NOT_AVAILABLE_OFFLINE')
    if (!isBack && (!wasLost || now < earliest)) return
    earliest = now + pause
    pause = Math.min(pause * 2, maxPauseMs)
    retry()
  })
  scope.own(stop)
}
