/** Where people go when they close the entry that the address names: to the screen beside which it was shown. */
import { device, type StateTarget, type TavrikUrlService } from '#client/core'

/**
 * How many steps back in the history the screen lies without one of its entries, or 0 where it was not there before, or
 * where the browser doesn't tell. Screens are the same that have the same values of `keys`.
 */
function countStepsTo({ name, params }: StateTarget, keys: string[], { getStateFromUrl }: TavrikUrlService): number {
  if (!('navigation' in globalThis)) return 0
  const at = navigation.currentEntry?.index ?? 0
  const states = navigation.entries().map(({ url }) => getStateFromUrl({ url: url ?? '' }))
  const before = states.slice(0, at).findLastIndex(state => !state?.name.endsWith('.entry'))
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
