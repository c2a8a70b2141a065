import type { Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'

/**
 * For the rest of a press that has just begun. `scope.listen` would pass over what happened before it was called:
 * on a busy page a quick finger is up before anybody hears that it came down, and "dragstart" bears the time of the
 * press.
 */
export function listenDuringPress<E extends Event>(
  scope: Scope,
  target: EventTarget,
  type: string,
  listener: (event: E) => void,
  options?: AddEventListenerOptions,
): Stop {
  const hear = (event: Event) => listener(event as E)
  target.addEventListener(type, hear, options)
  return scope.own(() => target.removeEventListener(type, hear, options))
}
