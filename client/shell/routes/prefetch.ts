import type { UIRouter } from '@uirouter/core'
import type { LazyModules } from '../loading/lazy-load'
import type { NamedState } from './states'

/** Fetches the files of the first screen while the store opens. Whoever needs them then meets every failure. */
export function prefetchFirstScreen({ urlService }: UIRouter, states: readonly NamedState[], lazyModules: LazyModules): void {
  const { rule } = urlService.match(urlService.parts()) ?? {}
  const name = rule && 'state' in rule ? String(rule.state) : undefined
  const first = states.find(state => state.name === name)
  const files = [first?.view, ...[first?.module ?? []].flat().flatMap(module => lazyModules.get(module) ?? [])]
  for (const open of files) open?.().catch(() => {})
}
