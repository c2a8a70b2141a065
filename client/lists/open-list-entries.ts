import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { FilterTree } from '#contract/entries'
import { compileFilter } from '#shared/filters/filter-entries'
import { compileOrder } from '#shared/sorting/entry-order'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { type OpenEntries, openEntries } from './open-entries'
import type { ListViewContext } from './views/define-list-view'

/**
 * All entries of the open list, through its filter and in the order of its view. For views that hold the whole list.
 * `ownOrder$`: for a view that has one of its own.
 */
export function openListEntries(scope: Scope, context: ListViewContext, ownOrder$?: Observable<OrderBy>): OpenEntries {
  const { list$, listElements$, view, filterTree$, commands } = context
  const { currentUser$ } = scope.service('AuthenticationService')
  const orderBy$ =
    ownOrder$ ??
    scope.ComputedObservableValue(() => (view.settings$.getValue().orderBy ?? null) as OrderBy, {
      distinctUntilChanged: true,
    })
  // The same for as long as only the filter changes.
  const order$ = scope.ComputedObservableValue(
    [orderBy$, listElements$, currentUser$],
    (orderBy, listElements, currentUser) => compileOrder(orderBy, { listElements, currentUser }),
  )
  const question$ = scope.ComputedObservableValue(
    [filterTree$, orderBy$, order$, listElements$, currentUser$],
    (filter, orderBy, order, listElements, currentUser) => ({
      orderBy,
      order,
      isWanted: compileFilter(filter, {
        listElementsByUuid: Object.fromEntries(listElements.map(element => [element.uuid, element])),
        currentUser,
      }),
    }),
  )
  const listId = peek(list$).id
  const store = scope.service('TavrikStore')
  const entries = openEntries(scope, store, listId, question$, commands.onReloadNeeded)
  const { entries$, total$, isLoadingMore$ } = entries
  scope.own(ObservableValue.stream([entries$], shown => commands.setVisibleEntries(shown)))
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
      if (isLoadingMore) void Promise.allSettled([countAhead(filter)])
    }),
  )
  return entries
}
