import type { UIRouter } from '@uirouter/core'
import type { LazyModules } from '../loading/lazy-load'
import type { Found } from './register'
import type { NamedState } from './states'

/** Where the address leads, as far as that can be told before anybody is known. */
export function guessFirstState(
  { urlService }: UIRouter,
  { states }: Found,
  hasToken: boolean,
): NamedState | undefined {
  const { rule } = urlService.match(urlService.parts()) ?? {}
  const name = rule && 'state' in rule ? String(rule.state) : 'start'
  // The start has no screen of its own, and leads most people home.
  const wanted = name === 'start' ? (hasToken ? 'index' : 'register') : name
  return states.find(state => state.name === wanted)
}

/** Fetches its files while the store opens. Whoever needs them then meets every failure. */
export function prefetchScreen(
  first: NamedState | undefined,
  { states, elements }: Found,
  lazyModules: LazyModules,
): void {
  // Over a connection the next screen would hold up this one.
  const next = navigator.serviceWorker?.controller
    ? states.filter(({ name }) => first?.leadsTo?.some(each => each === name))
    : []
  const files = [first, ...next].flatMap(state => [
    typeof state?.element === 'string' ? elements.get(state.element) : state?.view,
    ...[state?.module ?? []].flat().flatMap(module => lazyModules.get(module) ?? []),
  ])
  for (const open of files) open?.().catch(() => {})
}
