import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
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
  const question$ = scope.ComputedObservableValue(
    [filterTree$, orderBy$, listElements$, currentUser$],
    (filter, orderBy, listElements, currentUser) => ({
      orderBy,
      order: compileOrder(orderBy, { listElements, currentUser }),
      isWanted: compileFilter(filter, {
        listElementsByUuid: Object.fromEntries(listElements.map(element => [element.uuid, element])),
        currentUser,
      }),
    }),
  )
  const listId = peek(list$).id as number
  const entries = openEntries(scope, scope.service('TavrikStore'), listId, question$, commands.onReloadNeeded)
  const report = (shown: readonly object[], total: number) => {
    commands.setVisibleEntries(shown as never)
    commands.setCounts({ total, filteredTotal: shown.length })
  }
  scope.own(ObservableValue.stream([entries.entries$, entries.total$], report))
  return entries
}
