import type { UIRouter } from '@uirouter/core'
import type { LazyModules } from '../loading/lazy-load'
import type { Found } from './register'

/** Fetches the files of the first screen while the store opens. Whoever needs them then meets every failure. */
export function prefetchFirstScreen({ urlService }: UIRouter, { states, elements }: Found, lazyModules: LazyModules): void {
  const { rule } = urlService.match(urlService.parts()) ?? {}
  const name = rule && 'state' in rule ? String(rule.state) : undefined
  // The start has no screen of its own, and leads most people home.
  const first = states.find(state => state.name === (name === 'start' ? 'index' : name))
  const files = [
    typeof first?.element === 'string' ? elements.get(first.element) : first?.view,
    ...[first?.module ?? []].flat().flatMap(module => lazyModules.get(module) ?? []),
  ]
  for (const open of files) open?.().catch(() => {})
}
