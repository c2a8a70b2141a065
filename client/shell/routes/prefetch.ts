import type { Transition, UIRouter } from '@uirouter/core'
import type { Services } from '#client/core'
import type { LazyModules } from '../loading/lazy-load'
import type { RegisteredRoutes } from './register'
import type { NamedState, StateContext } from './states'

export interface FirstState {
  state: NamedState | undefined
  params: StateContext['params']
}

/**
 * Where the address leads, as far as that can be told before anybody is known. Of a state without a view it is the one
 * around it: an entry opens on the screen of its list.
 */
export function guessFirstState({ urlService }: UIRouter, { states }: RegisteredRoutes, hasToken: boolean): FirstState {
  const { rule, match } = urlService.match(urlService.parts()) ?? {}
  const name = rule && 'state' in rule ? String(rule.state) : 'start'
  // The start has no screen of its own, and leads most people home.
  const wanted = name === 'start' ? (hasToken ? 'index' : 'register') : name
  const find = (name: string): NamedState | undefined => {
    const state = states.find(state => state.name === name)
    const outer = state?.view || state?.element ? '' : name.slice(0, Math.max(0, name.lastIndexOf('.')))
    return (outer ? find(outer) : undefined) ?? state
  }
  return { state: find(wanted), params: match ?? {} }
}

/** Fetches its files while the store opens. Whoever needs them then meets every failure. */
export function prefetchScreen(
  first: NamedState | undefined,
  { states, elements }: RegisteredRoutes,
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

/** What a screen begins with is on its way before the screen's own files are there. */
export function prefetchOnTheWay(
  { transitionService }: UIRouter,
  { states }: RegisteredRoutes,
  store: Services['TavrikStore'],
): void {
  const stateOf = new Map(states.map(state => [state.name, state]))
  function prefetch(transition: Transition): void {
    // The first screen was asked for already, and so was one whose address is mended on the way.
    if (!transition.from().name || transition.redirectedFrom()) return
    for (const { name = '' } of transition.entering())
      stateOf
        .get(name)
        ?.prefetch?.({ store, params: transition.params(), isPageNew: false })
        .catch(() => {})
  }
  // Before the hooks that wait for something.
  transitionService.onStart({}, prefetch, { priority: 3000 })
}
