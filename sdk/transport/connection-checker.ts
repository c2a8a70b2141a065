/**
 * Whether the server can be reached, found out by asking it: a browser calls itself online as soon as there is any
 * network.
 * Asks all the time, seldom while all is well and often at first when it is not.
 */
import { delay } from 'es-toolkit'
import { ChangeCallbackMixin } from '#shared/utils/callbacks'
import type { Collaborators, ConnectionChecker, ConnectionState } from '../interfaces'

/**
 * People hear soon that the server is gone. One that only takes long, on a bad line or a busy machine, gets more time
 * with each check: else it would never be found again, and nothing sent.
 */
const firstWait = 5000
const maxWaitMs = 60_000
const maxPauseMs = 15_000
const firstPause = 200
const maxLookMs = 1000

/**
 * For somebody who waits for the server: where it was away at the last check, it may be back since, and is asked once
 * more. On a dead line that can take long, so they hear of that one soon.
 */
export async function isReachable(checker: Pick<ConnectionChecker, 'isOnline' | 'checkConnection'>): Promise<boolean> {
  if (checker.isOnline()) return true
  await Promise.race([checker.checkConnection(), delay(maxLookMs)])
  return checker.isOnline()
}

export function makeConnectionChecker({
  settings,
  emitEvent,
  ended,
}: Pick<Collaborators, 'settings' | 'emitEvent' | 'ended'>): ConnectionChecker {
  const changes = ChangeCallbackMixin<ConnectionState>()
  const isSurelyOffline = settings.pretendToBeOffline || globalThis.navigator?.onLine === false
  let state: ConnectionState = isSurelyOffline ? { onLine: false, status: -1 } : { onLine: true, status: 200 }
  let wait = firstWait
  let lastHeard = 0
  /** Only the latest chain goes on after its check. */
  let chain = 0
  let lastToEnd = 0

  async function ask(): Promise<ConnectionState> {
    const late = new AbortController()
    const timer = setTimeout(() => late.abort(), wait)
    const begin = performance.now()
    try {
      const { ok, status } = await fetch(`${settings.serverUrl}/alive`, { cache: 'no-store', signal: late.signal })
      if (performance.now() - begin < firstWait / 2) wait = firstWait
      return { onLine: ok, status }
    } catch {
      if (!late.signal.aborted) return { onLine: false, status: -1 }
      wait = Math.min(wait * 2, maxWaitMs)
      // A browser asks few questions at a time: behind uploads and long answers this one waits while others are answered.
      return lastHeard > begin ? { onLine: true, status: 200 } : { onLine: false, status: 408 }
    } finally {
      clearTimeout(timer)
    }
  }

  async function check(number: number, failures: number): Promise<void> {
    const found = await ask()
    // One from before a computer slept ends late, and knows nothing of the network that is there now.
    if (ended.aborted || number < lastToEnd) return
    lastToEnd = number
    state = found
    changes.triggerChange(state)
    if (number !== chain) return
    const pause = state.onLine ? maxPauseMs : Math.min(firstPause * 2 ** failures, maxPauseMs)
    setTimeout(() => number === chain && !ended.aborted && check(number, state.onLine ? 0 : failures + 1), pause)
  }

  const checkConnection = async () => {
    if (!settings.pretendToBeOffline) await check(++chain, 0)
  }
  changes.onChange(connection => emitEvent({ name: 'onlineStatusChanged', ...connection }))
  void checkConnection()
  // The network itself changed: what was found out before says nothing any more.
  for (const type of ['online', 'offline']) globalThis.addEventListener?.(type, checkConnection, { signal: ended })

  return {
    isOnline: () => state.onLine,
    getConnection: () => state,
    noteAnswer() {
      lastHeard = performance.now()
    },
    onConnectionChanged: listener => changes.onChange(listener),
    checkConnection,
  }
}
