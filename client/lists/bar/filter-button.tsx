import { carryOut, component, directive, type Observable, peek, text } from '#client/core'
import { type ListFilter, narrowFilter } from '#client/filters'
import { Button, Count, type Dialog, type DialogName, DialogToggle, hasDialog, userDndTarget } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { countOwnTerms } from './filter-bar'

interface FilterButtonProps {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
}

/** What `SelectedFilterDialog` is given. */
export interface SelectedFilterRequest {
  list: List
  listElements: readonly ListElement[]
  filter: ListFilter
  savedFilters$?: Observable<readonly ListFilter[]>
  /** Hears of another filter, and of each change of the terms of the present one. */
  onFilterChanged: (filter: ListFilter) => void
  offerToSaveFilter?: boolean
}

export const FilterButton = component<FilterButtonProps>('tavrikFilterButton', ({ list$, listElements$ }, scope) => {
  const collection = scope.service('CollectionService')
  const filters = scope.service('FilterDialogService')
  const savedFilters$ = scope.ComputedObservableValue(() => collection.getSavedFilters() ?? [])
  function opens(): Dialog<unknown> {
    // The dialog shows them as they come.
    carryOut(filters.loadSavedFilters())
    const request: SelectedFilterRequest = {
      list: peek(list$),
      listElements: peek(listElements$),
      filter: filters.getSelectedFilter() as ListFilter,
      savedFilters$,
      onFilterChanged: collection.setFilter,
    }
    return scope
      .service('TavrikUiDialogService')
      .createDialog('SelectedFilterDialog' as DialogName, request as never, { mode: 'dropdown' }) as Dialog<unknown>
  }
  if (!hasDialog('SelectedFilterDialog')) return () => null

  /** Leaves the entries of the person whose picture is dropped here. */
  function addUserToFilter({ id }: User): void {
    const filter = collection.getFilter()
    const elements = peek(listElements$)
    const persons = elements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Persons.id)
    if (!filter || !persons) return
    const ofUser = { filterPersons: [id], active: true }
    collection.setFilter(narrowFilter(filter, elements, next => void Object.assign(next.addTerm(persons), ofUser)))
  }
  const takesUsers = directive<HTMLElement>(userDndTarget(scope, addUserToFilter))
  return () => {
    const filter = collection.getFilterFor({ listId: list$.getValue().id })
    const saved = filter?.isStatic === false ? filter : undefined
    const count = saved ? 0 : countOwnTerms(filter)
    const name = text('FILTERS.FILTER')
    return (
      <span ref={takesUsers}>
        <DialogToggle opens={opens}>
          <Button
            kind="quiet"
            icon="filter"
            label={name}
            aria-label={[name, saved?.name, count || undefined].filter(Boolean).join(' ')}
          >
            {saved?.name ?? (count > 0 && <Count value={count} />)}
          </Button>
        </DialogToggle>
      </span>
    )
  }
})
