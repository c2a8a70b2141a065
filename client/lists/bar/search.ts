import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { DefaultListFilter, getSearchText, searchInFilter } from '#client/filters'
import type { ListElement } from '#contract/lists'

/** In milliseconds. */
const rest = 120

/** The text of the search field, which is one term of the filter. What others make of the filter shows in the field. */
export function followSearch(scope: Scope, listElements$: Observable<readonly ListElement[]>): ObservableValue<string> {
  const collection = scope.service('CollectionService')
  const users = scope.service('AuthenticationService')
  const typed$ = ObservableValue(getSearchText(collection.getFilter()))
  /** As the filter has it: nothing that is still being typed is taken back. */
  let applied = peek(typed$)

  function search(typed: string): void {
    const searched = typed.trim()
    const list = collection.getList()
    if (!list || searched === applied) return
    applied = searched
    const filter = collection.getFilter() ?? DefaultListFilter({ currentUser: peek(users.currentUser$), list })
    collection.setFilter(searchInFilter(filter, searched, peek(listElements$)))
  }
  scope.own(scope.DebouncedObservableValue(typed$, rest).onChange(search))
  scope.own(
    collection.onSelectedFilterChanged(filter => {
      const searched = getSearchText(filter)
      if (searched === applied) return
      applied = searched
      typed$.setValue(searched)
    }),
  )
  return typed$
}
