/**
 * The entries of a timeline: those that are part of the tree, through the filter, with the parents that lead to them.
 * The others wait in a panel.
 */
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { ListViewContext, OpenEntries } from '#client/lists'
import { openMarkedEntries, splitByTree } from '#client/viewModi/framework'
import type { ListEntry, OrderCriterion } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { subentryKeysOf } from '#shared/entries/subentry-paths'

/** With those above them that the filter hides, each right before the first that leads to it. */
function withAncestors(
  entries: readonly ListEntry[],
  isShown: (entry: ListEntry) => boolean,
  element: Pick<ListElement, 'uuid'>,
): ListEntry[] {
  const { parents } = subentryKeysOf(element)
  const found = entries.filter(isShown)
  const taken = new Set(found.map(({ uuid }) => uuid))
  const missing = new Set(found.flatMap(entry => entry[parents]?.filter(uuid => !taken.has(uuid)) ?? []))
  if (!missing.size) return found
  const byUuid = new Map(entries.flatMap(entry => (missing.has(entry.uuid) ? [[entry.uuid, entry] as const] : [])))
  return found.flatMap(entry => {
    const above = (entry[parents] ?? []).flatMap(uuid => {
      const parent = byUuid.get(uuid)
      if (!parent || taken.has(uuid)) return []
      taken.add(uuid)
      return parent
    })
    return [...above, entry]
  })
}

export function openTreeEntries(scope: Scope, context: ListViewContext, subentriesElement$: Observable<ListElement>) {
  const { filterTree$, view } = context
  const order$ = scope.DistinctObservableValue(
    [view.settings$, subentriesElement$],
    ({ orderBy }, { id }): readonly OrderCriterion[] =>
      Array.isArray(orderBy) && orderBy.length ? orderBy : [{ elementId: id, direction: 'asc' }],
  )
  const { all, isMatch$ } = openMarkedEntries(scope, context, order$ as never)
  /** Edited or just made: they stay in sight although the filter hides them. */
  const exempt$ = ObservableValue<ReadonlyMap<string, number>>(new Map())
  function exempt(uuid: string) {
    const count = (way: 1 | -1) =>
      exempt$.setValue(new Map(peek(exempt$)).set(uuid, (peek(exempt$).get(uuid) ?? 0) + way))
    count(1)
    return () => count(-1)
  }

  const { connected$, unconnected$ } = splitByTree(scope, all.entries$, subentriesElement$)
  const shown$ = scope.ComputedObservableValue(
    [connected$, filterTree$, isMatch$, exempt$, subentriesElement$],
    (entries, filter, isMatch, exempt, element) =>
      filter ? withAncestors(entries, entry => isMatch(entry) || Boolean(exempt.get(entry.uuid)), element) : entries,
  )
  const entries: OpenEntries = {
    ...all,
    entries$: shown$,
    getAll: () => peek(connected$),
    total$: scope.ComputedObservableValue(() => connected$.getValue().length),
    hold(uuid) {
      const ends = [all.hold(uuid), exempt(uuid)]
      return () => {
        for (const end of ends.splice(0)) end()
      }
    },
    showDespiteFilter(uuid) {
      const ends = [exempt(uuid)]
      return () => ends.pop()?.()
    },
  }
  return {
    entries,
    connected$,
    unconnected$: scope.ComputedObservableValue([unconnected$, isMatch$], (others, isMatch) => others.filter(isMatch)),
  }
}
