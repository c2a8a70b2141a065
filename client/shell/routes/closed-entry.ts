/**
 * Where people go when they close the entry, or the notification, that the address names: to the screen beside which it was
 * shown.
 */
import { device, isTypingIn, type Scope, type StateTarget, type TavrikUrlService } from '#client/core'

/**
 * How many steps back in the history the screen lies without anything beside it, or 0 where it was not there before, or
 * where the browser doesn't tell. Screens are the same that have the same values of `keys`.
 */
function countStepsTo({ name, params }: StateTarget, keys: string[], { getStateFromUrl }: TavrikUrlService): number {
  if (!('navigation' in globalThis)) return 0
  const at = navigation.currentEntry?.index ?? 0
  const states = navigation.entries().map(({ url }) => getStateFromUrl({ url: url ?? '' }))
  const before = states.slice(0, at).findLastIndex(state => !state?.name.startsWith(`${name}.`))
  const found = states[before]
  const isSame = (key: string) => (found?.params[key] ?? null) === (params?.[key] ?? null)
  return found?.name === name && keys.every(isSame) ? at - before : 0
}

/** On phones people leave by Back: it must not open what they have closed. */
export function leaveClosedEntry(urls: TavrikUrlService, screen: StateTarget, keys: string[]): void {
  const steps = device.isPhone ? countStepsTo(screen, keys, urls) : 0
  if (steps) history.go(-steps)
  else void urls.goToState({ ...screen, options: device.isPhone ? { location: 'replace' } : {} })
}

/** Escape closes a docked entry, as it does beside a list. One that floats over the page hears the key before this does. */
export function closeOnEscape(scope: Scope, close: () => void): void {
  const events = scope.service('TavrikGlobalEventService')
  const name = 'entry-beside'
  const isEscape = (event: Event) =>
    event instanceof KeyboardEvent && events.isEscapeKey(event) && !isTypingIn(event.target)
  scope.own(events.requestExclusiveKeyListenerAccess(name, isEscape))
  scope.listen<KeyboardEvent>(window, 'keydown', event => {
    if (event.defaultPrevented || !isEscape(event) || !events.hasKeyListenerAccess(name, event)) return
    event.preventDefault()
    close()
  })
}
