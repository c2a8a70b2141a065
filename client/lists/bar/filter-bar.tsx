/** Says above the entries what is left of them and why, for as long as a filter is on. */
import './filter-bar.css'
import { component, type Observable, peek, text } from '#client/core'
import { DefaultListFilter, getSearchText, type ListFilter } from '#client/filters'
import { Button } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { isFilterOfView, readFilterOfView, setFilterOfView } from '../filters/filter-of-view'
import type { OpenListView } from '../open-view'
import { showChangeForAllToast } from '../views/shared-view'

/** Terms beside the text of the search, which people see in its field. */
export const countOwnTerms = (filter: ListFilter | null): number =>
  filter ? filter.getTotal() - Number(getSearchText(filter) !== '') : 0

interface FilterBarProps {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
  view: OpenListView
}

export const FilterBar = component<FilterBarProps>('tavrikFilterBar', ({ list$, listElements$, view$ }, scope) => {
  const collection = scope.service('CollectionService')
  const users = scope.service('AuthenticationService')
  const { getTranslateValues } = scope.service('AppRules')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const stringify = scope.service('stringifyFilterTree')
  const filter$ = scope.ComputedObservableValue(() => collection.getFilterFor({ listId: list$.getValue().id }))
  const criteria$ = scope.DistinctObservableValue(() => filter$.getValue()?.buildFilterCriteria() ?? null)
  const words$ = scope.AsyncComputedObservableValue(
    [criteria$, listElements$, list$],
    (filterTree, fields, list) => stringify({ filterTree, elements: fields, list }),
    '',
  )

  /** What the view opens with from now on. Colleagues who have it open see other entries at once. */
  function keepInView(filter: ListFilter | null): void {
    const view = peek(view$)
    setFilterOfView(view, filter)
    const saved = view.save()
    if (!view.isPublic) return
    const now = filter ? 'FILTERS.OPENS_FILTERED_FOR_ALL' : 'FILTERS.OPENS_WITHOUT_FOR_ALL'
    showChangeForAllToast(scope, text(now, { view: view.name }), saved)
  }
  const clear = () =>
    collection.setFilter(DefaultListFilter({ currentUser: peek(users.currentUser$), list: peek(list$) }))

  return () => {
    const filter = filter$.getValue()
    const { filters: isWanted } = scope.service('UiVisibilityService').getUiVisibilityMap()
    if (!filter || !isWanted) return null
    const settings = view$.getValue().settings$.getValue()
    const opensFiltered = readFilterOfView(settings).type !== 'none'
    const isFiltered = countOwnTerms(filter) > 0
    const counts = { filteredCount: collection.countFilteredEntries(), count: collection.countEntries() }
    const canKeep =
      !users.isGuest() && hasPermissionsInResource({ listId: list$.getValue().id, permissions: ['updateListViews'] })
    const isKept = isFilterOfView(settings, filter)
    const { lacksFields } = filter
    if (!isFiltered && !lacksFields && !(opensFiltered && canKeep)) return null
    const openWithout = opensFiltered && canKeep && (isKept || !isFiltered) && (
      <Button kind="quiet" size="s" onPress={() => keepInView(null)}>
        {text('FILTERS.OPEN_WITHOUT')}
      </Button>
    )
    if (!isFiltered)
      return (
        <div class="tavrik-filter-bar">
          <span class="tavrik-filter-bar__words">
            {text(lacksFields ? 'FILTERS.LACKS_FIELDS' : 'FILTERS.VIEW_OPENS_FILTERED')}
          </span>
          {openWithout}
        </div>
      )
    return (
      <div class="tavrik-filter-bar">
        <span class="tavrik-filter-bar__count ui-truncate" role="status">
          {text('FILTERED_ENTRIES_COUNT', { ...getTranslateValues({ list: list$.getValue() }), ...counts })}
        </span>
        <span class="tavrik-filter-bar__words ui-truncate" dir="auto">
          {words$.getValue()}
          {lacksFields && ` · ${text('FILTERS.LACKS_FIELDS')}`}
        </span>
        <Button kind="quiet" size="s" onPress={clear}>
          {text('FILTERS.CLEAR')}
        </Button>
        {openWithout}
        {canKeep && !isKept && (
          <Button kind="quiet" size="s" onPress={() => keepInView(filter)}>
            {text('FILTERS.KEEP_IN_VIEW')}
          </Button>
        )}
      </div>
    )
  }
})
