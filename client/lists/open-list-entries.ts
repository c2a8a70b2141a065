import { keyBy } from 'es-toolkit'
import { carryOut, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { FilterTree, ListEntry } from '#contract/entries'
import { compileFilter } from '#shared/filters/filter-entries'
import { compileOrder } from '#shared/sorting/entry-order'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { type OpenEntries, openEntries } from './open-entries'
import type { ListViewContext } from './views/define-list-view'

/** What a view that holds the whole list shows of it. What of a long list is still on its way counts as shown. */
export function reportVisibleEntries(
  scope: Scope,
  { commands }: Pick<ListViewContext, 'commands'>,
  { entries$, matching$ = entries$, isLoadingMore$ }: Pick<OpenEntries, 'entries$' | 'matching$' | 'isLoadingMore$'>,
  visible$: Observable<readonly ListEntry[]>,
): void {
  const report = (visible: readonly ListEntry[], matching: readonly ListEntry[], isPartial: boolean) =>
    commands.setVisibleEntries(visible, { matching, isPartial })
  scope.own(ObservableValue.stream([visible$, matching$, isLoadingMore$], report))
}

/** Whether an entry passes the filter. */
export function followFilter(
  scope: Scope,
  { filterTree$, listElements$ }: Pick<ListViewContext, 'filterTree$' | 'listElements$'>,
): Observable<(entry: ListEntry) => boolean> {
  const { currentUser$ } = scope.service('AuthenticationService')
  return scope.ComputedObservableValue([filterTree$, listElements$, currentUser$], (filter, elements, currentUser) =>
    compileFilter(filter, { listElementsByUuid: keyBy(elements, ({ uuid }) => uuid), currentUser }),
  )
}

/**
 * All entries of the open list, through its filter and in the order of its view. For views that hold the whole list.
 * `ownOrder$`: for a view that has one of its own. What it shows of them the view says itself: `reportVisibleEntries`.
 */
export function openListEntries(scope: Scope, context: ListViewContext, ownOrder$?: Observable<OrderBy>): OpenEntries {
  const { list$, listElements$, view, filterTree$, commands } = context
  const { currentUser$ } = scope.service('AuthenticationService')
  const orderBy$ =
    ownOrder$ ?? scope.DistinctObservableValue(() => (view.settings$.getValue().orderBy ?? null) as OrderBy)
  // The same for as long as only the filter changes.
  const order$ = scope.ComputedObservableValue(
    [orderBy$, listElements$, currentUser$],
    (orderBy, listElements, currentUser) => compileOrder(orderBy, { listElements, currentUser }),
  )
  const isWanted$ = followFilter(scope, context)
  const question$ = scope.ComputedObservableValue([isWanted$, orderBy$, order$], (isWanted, orderBy, order) => ({
    isWanted,
    orderBy,
    order,
  }))
  const listId = peek(list$).id
  const store = scope.service('TavrikStore')
  const entries = openEntries(scope, store, listId, question$, commands.onReloadNeeded)
  const { entries$, total$, isLoadingMore$ } = entries
  const report = (shown: readonly object[], total: number, isLoadingMore: boolean) => {
    if (!isLoadingMore) commands.setCounts({ total, filteredTotal: shown.length })
  }
  scope.own(ObservableValue.stream([entries$, total$, isLoadingMore$], report))
  /** "All" means those, too, that are still to come. */
  async function countAhead(filter: FilterTree | null): Promise<void> {
    const counts = await store.entries({ listId }).count({ filter })
    if (!scope.isEnded && peek(isLoadingMore$) && peek(filterTree$) === filter) commands.setCounts(counts)
  }
  scope.own(
    ObservableValue.stream([filterTree$, isLoadingMore$], (filter, isLoadingMore) => {
      if (isLoadingMore) carryOut(countAhead(filter))
    }),
  )
  return entries
}
