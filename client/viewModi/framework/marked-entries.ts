/** For views that stay whole while a filter is on, such as a tree: it marks what it finds, and hides nothing. */
import { partition } from 'es-toolkit'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { followFilter, type ListViewContext, openListEntries } from '#client/lists'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { type SubentryKeys, subentryKeysOf } from '#shared/entries/subentry-paths'

export function openMarkedEntries(
  scope: Scope,
  context: ListViewContext,
  ownOrder$?: Parameters<typeof openListEntries>[2],
) {
  const { filterTree$, commands } = context
  const unfiltered = { filterTree$: ObservableValue(null), commands: { ...commands, setCounts: () => {} } }
  const all = openListEntries(scope, { ...context, ...unfiltered }, ownOrder$)
  const isMatch$ = followFilter(scope, context)
  const matching$ = scope.ComputedObservableValue([all.entries$, isMatch$, filterTree$], (entries, isMatch, filter) =>
    filter ? entries.filter(isMatch) : entries,
  )
  scope.createEffect(() => {
    const total = all.entries$.getValue().length
    commands.setCounts({ total, filteredTotal: matching$.getValue().length })
  })
  return { all: { ...all, matching$ }, isMatch$ }
}

/** Makes the tree: the field that the view names, else the first. The list screen offers to create it before. */
const followSubentriesElement = (scope: Scope, { listElements$, view }: ListViewContext) =>
  scope.DistinctObservableValue(
    [listElements$, view.settings$ as Observable<{ subentriesElementShortId?: string }>],
    (elements, { subentriesElementShortId }) => {
      const all = elements.filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)
      return (all.find(({ shortId }) => shortId && shortId === subentriesElementShortId) ?? all[0]) as ListElement
    },
  )

/** Those that are part of the tree, and the others. */
export function splitByTree(
  scope: Scope,
  entries$: Observable<readonly ListEntry[]>,
  element$: Observable<Pick<ListElement, 'uuid'>>,
) {
  const parts$ = scope.ComputedObservableValue([entries$, element$], (entries, element) => {
    const { connected } = subentryKeysOf(element)
    return partition(entries, entry => Boolean(entry[connected]))
  })
  return {
    connected$: scope.ComputedObservableValue((): readonly ListEntry[] => parts$.getValue()[0]),
    unconnected$: scope.ComputedObservableValue((): readonly ListEntry[] => parts$.getValue()[1]),
  }
}

/** What a search leaves open: the branches that lead to what it found. */
export function findFolded(
  tree: readonly ListEntry[],
  isMatch: (entry: ListEntry) => boolean,
  { parents, references }: SubentryKeys,
): string[] {
  const open = new Set(tree.filter(isMatch).flatMap(entry => entry[parents] ?? []))
  return tree.flatMap(entry => (entry[references]?.length && !open.has(entry.uuid) ? entry.uuid : []))
}

/** The whole tree of a list. A filter marks what it finds there, and folds the other branches. */
export function openMarkedTree(scope: Scope, context: ListViewContext) {
  const { filterTree$ } = context
  const element$ = followSubentriesElement(scope, context)
  const order$ = scope.ComputedObservableValue([element$], ({ id }) => [{ elementId: id, direction: 'asc' as const }])
  const { all, isMatch$ } = openMarkedEntries(scope, context, order$)
  const parts = splitByTree(scope, all.entries$, element$)

  /**
   * `pauseMs`: whoever types a search is not to see branches open and fold with every letter. What it returns is for a
   * view that opens with a filter, once all is there.
   */
  function foldByFilter(collapsedEntryUuids$: ObservableValue<readonly string[]>, pauseMs: number): () => void {
    function fold(): void {
      const keys = subentryKeysOf(peek(element$))
      collapsedEntryUuids$.setValue(peek(filterTree$) ? findFolded(peek(parts.connected$), peek(isMatch$), keys) : [])
    }
    scope.own(scope.DebouncedObservableValue(filterTree$, pauseMs).onChange(fold))
    return () => peek(filterTree$) && fold()
  }
  return { element$, all, isMatch$, ...parts, foldByFilter }
}
