/**
 * Where the store's thread runs: chosen once, when the page opens. People who look for a fault can choose another
 * place.
 */
import { device } from '#client/core'
import type { ThreadKind } from '#sdk/connect'
import { isGuestFrame } from '#shared/people/guest-frame'

/** What the choice depends on. */
export interface Host {
  environment: string
  isMobileApp: boolean
  isInLegacyBrowser: boolean
  isInsideDesktopShell: boolean
  isInsideAnIframe: boolean
}
/** What this browser offers. */
type Workers = Partial<Pick<typeof globalThis, 'SharedWorker' | 'Worker'>>

const storageKey = 'tavrik-sdk-thread'
const isPlace = (text: string | null): text is ThreadKind =>
  text === 'shared' || text === 'dedicated' || text === 'page'

/** A later rule wins over an earlier one. */
export function defaultThreadKind(host: Host, isIOS = device.isIOS): ThreadKind {
  const rules: [holds: boolean, place: ThreadKind][] = [
    [host.environment === 'development', 'dedicated'],
    [host.isInsideDesktopShell, 'dedicated'],
    [host.isInLegacyBrowser, 'page'],
    [host.isMobileApp, isIOS ? 'page' : 'dedicated'],
    [host.isInsideAnIframe, 'dedicated'],
  ]
  return rules.findLast(([holds]) => holds)?.[1] ?? 'shared'
}

export function choosePlace(
  host: Host,
  workers: Workers = globalThis,
  stored: string | null = readChoice(),
): ThreadKind {
  if (isGuestFrame()) return 'page'
  let place = isPlace(stored) ? stored : defaultThreadKind(host)
  if (place === 'shared' && !workers.SharedWorker) {
    console.info('Your browser does not support shared workers. Falling back to web worker.')
    place = 'dedicated'
  }
  if (place === 'dedicated' && !workers.Worker) {
    console.info('Your browser does not support web workers. Falling back to main thread.')
    place = 'page'
  }
  return place
}

function readChoice(): string | null {
  try {
    return localStorage.getItem(storageKey)
  } catch {
    // This browser was told to keep nothing.
    return null
  }
}

/** For the next page on: so this one is loaded anew. */
const choose = (place: ThreadKind | null) => () => {
  if (place) localStorage.setItem(storageKey, place)
  else localStorage.removeItem(storageKey)
  location.reload()
}

export const placeChoices = {
  useMainThread: choose('page'),
  useWebWorker: choose('dedicated'),
  useSharedWorker: choose('shared'),
  useDefaultThread: choose(null),
}
