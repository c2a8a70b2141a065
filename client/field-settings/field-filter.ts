/**
 * The terms that a list's filter has on one field, for the menu of that field.
 * Always true: what is edited here is the very term of the list's filter, so both show the same.
 */
import { peek, type Scope } from '#client/core'
import { ListFilter } from '#client/filters'
import type { List, ListElement } from '#contract/lists'

export function openFieldFilter(scope: Scope, list: List, element: ListElement): ListFilter {
  const collection = scope.service('CollectionService')
  const { currentUser$ } = scope.service('AuthenticationService')
  const own = new ListFilter(list.id, peek(currentUser$)?.id, element.name, null, true)
  const getListFilter = () => collection.getFilterFor({ listId: list.id })

  /** A term without a value stands ready, and concerns the list only once it has one. */
  function takeFromList(): void {
    const terms = getListFilter()?.findTerms(element) ?? []
    const isSame = terms.length > 0 && terms.every(term => own.findTerms().includes(term))
    if (isSame) return
    // What is being typed here stays.
    if (!terms.length && own.findTerms().some(({ active }) => !active)) return
    own.removeTerms()
    if (terms.length) own.termTree.terms = terms
    else own.addTerm(element)
    own.termCount = own.termTree.terms.length
  }

  function giveToList(): void {
    const filter = getListFilter()
    if (!filter) return
    const present = filter.findTerms(element)
    const added = own.findTerms().filter(term => term.active && !present.includes(term))
    const emptied = present.filter(({ active }) => !active)
    filter.removeTerms(emptied)
    if (added.length) {
      filter.termTree.terms = [...filter.termTree.terms, ...added]
      filter.termCount += added.length
    }
    if (filter.findTerms().length) filter.filterCriteriaChanged()
    else collection.setFilter(scope.service('FilterDialogService').createDefaultFilter())
  }

  takeFromList()
  scope.own(own.onChange(giveToList))
  scope.own(collection.onSelectedFilterChanged(takeFromList))
  return own
}
