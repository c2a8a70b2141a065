/**
 * The entries of a timeline: those that are part of the tree, through the filter, with the parents that lead to them.
 * The others wait in a panel.
 */
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { type ListViewContext, type OpenEntries, openListEntries } from '#client/lists'
import type { ListEntry, OrderCriterion } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { compileFilter } from '#shared/filters/filter-entries'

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
  const { filterTree$, listElements$, view, commands } = context
  const { currentUser$ } = scope.service('AuthenticationService')
  const order$ = scope.ComputedObservableValue(
    [view.settings$, subentriesElement$],
    ({ orderBy }, { id }): readonly OrderCriterion[] =>
      Array.isArray(orderBy) && orderBy.length ? orderBy : [{ elementId: id, direction: 'asc' }],
    { distinctUntilChanged: true },
  )
  const all = openListEntries(
    scope,
    {
      ...context,
      filterTree$: ObservableValue(null),
      commands: { ...commands, setCounts: () => {} },
    },
    order$ as never,
  )

  const isMatch$ = scope.ComputedObservableValue(
    [filterTree$, listElements$, currentUser$],
    (filter, elements, user) => {
      if (!filter) return null
      const listElementsByUuid = Object.fromEntries(elements.map(element => [element.uuid, element]))
      return compileFilter(filter, { listElementsByUuid, currentUser: user })
    },
  )
  /** Edited or just made: they stay in sight although the filter hides them. */
  const exempt$ = ObservableValue<ReadonlyMap<string, number>>(new Map())
  function exempt(uuid: string) {
    const count = (way: 1 | -1) =>
      exempt$.setValue(new Map(peek(exempt$)).set(uuid, (peek(exempt$).get(uuid) ?? 0) + way))
    count(1)
    return () => count(-1)
  }

  const parts$ = scope.ComputedObservableValue([all.entries$, subentriesElement$], (entries, element) => {
    const { connected } = subentryKeysOf(element)
    const tree: ListEntry[] = []
    const others: ListEntry[] = []
    for (const entry of entries) (entry[connected] ? tree : others).push(entry)
    return { tree, others }
  })
  const connected$ = scope.ComputedObservableValue(() => parts$.getValue().tree)
  const unconnected$ = scope.ComputedObservableValue([parts$, isMatch$], ({ others }, isMatch) =>
    isMatch ? others.filter(isMatch) : others,
  )
  const shown$ = scope.ComputedObservableValue(
    [connected$, isMatch$, exempt$, subentriesElement$],
    (entries, isMatch, exempt, element) =>
      isMatch ? withAncestors(entries, entry => isMatch(entry) || Boolean(exempt.get(entry.uuid)), element) : entries,
  )
  const matching$ = scope.ComputedObservableValue([all.entries$, isMatch$], (entries, isMatch) =>
    isMatch ? entries.filter(isMatch) : entries,
  )
  scope.own(
    ObservableValue.stream([all.entries$, matching$, all.isLoadingMore$], (entries, matching, isLoadingMore) => {
      if (!isLoadingMore) commands.setCounts({ total: entries.length, filteredTotal: matching.length })
    }),
  )

  const entries: OpenEntries = {
    ...all,
    entries$: shown$,
    matching$,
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
  return { entries, connected$, unconnected$ }
}
