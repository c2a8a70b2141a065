/** The saved filters of a list: those of everybody, and the user's own. Below each name stands what it does. */
import { component, type Observable, peek, text } from '#client/core'
import { anyElement, type ListFilter } from '#client/filters'
import { Button, DialogToggle, Empty, Icon } from '#client/ui'
import type { List, ListElement } from '#contract/lists'

interface SavedFiltersProps {
  list: List
  listElements: readonly ListElement[]
  savedFilters$: Observable<readonly ListFilter[]>
  selected: ListFilter
  onSelect: (filter: ListFilter) => void
}

export const SavedFilters = component<SavedFiltersProps>('tavrikSavedFilters', props => {
  const { savedFilters$, selected$, list$, listElements$, onSelect } = props
  return () => {
    const saved = savedFilters$.getValue()
    const groups = [
      { title: text('FILTERS.FOR_EVERYBODY'), filters: saved.filter(({ isPublic }) => isPublic) },
      { title: text('FILTERS.ONLY_FOR_YOU'), filters: saved.filter(({ isPublic }) => !isPublic) },
    ]
    if (!saved.length) return <Empty title={text('FILTERS.NO_SAVED_FILTERS')} />
    return (
      <div class="tavrik-saved-filters">
        {groups.map(
          ({ title, filters }) =>
            filters.length > 0 && (
              <section key={title}>
                <h3 class="ui-menu__label">{title}</h3>
                <ul>
                  {filters.map(filter => (
                    <SavedFilter
                      key={filter.id}
                      filter={filter}
                      list={list$.getValue()}
                      listElements={listElements$.getValue()}
                      isSelected={filter.id === selected$.getValue().id}
                      onSelect={onSelect}
                    />
                  ))}
                </ul>
              </section>
            ),
        )}
      </div>
    )
  }
})

interface SavedFilterProps {
  filter: ListFilter
  list: List
  listElements: readonly ListElement[]
  isSelected: boolean
  onSelect: (filter: ListFilter) => void
}

const SavedFilter = component<SavedFilterProps>('tavrikSavedFilter', (props, scope) => {
  const { filter$, list$, listElements$, isSelected$, onSelect } = props
  const stringify = scope.service('stringifyFilterTree')
  const criteria$ = scope.DistinctObservableValue(() => filter$.getValue().buildFilterCriteria())
  const words$ = scope.AsyncComputedObservableValue(
    [criteria$, listElements$, list$],
    (filterTree, elements, list) =>
      stringify({ filterTree, list, elements: [...elements, anyElement as unknown as ListElement] }),
    '',
  )
  const openDetails = () =>
    scope
      .service('TavrikUiDialogService')
      .createDialog(
        'FilterDetailsDialog',
        { list: peek(list$), elements: peek(listElements$), filter: peek(filter$) },
        { mode: 'dropdown', preferredDropdownPositionX: 'left' },
      )
  return () => {
    const { name, lacksFields } = filter$.getValue()
    const isSelected = isSelected$.getValue()
    return (
      <li class="tavrik-saved-filter" aria-current={isSelected || undefined}>
        <button type="button" class="tavrik-saved-filter__main" onClick={() => onSelect(filter$.getValue())}>
          {isSelected ? <Icon name="check" /> : <span class="ui-icon" />}
          <span class="ui-row__main">
            <span class="tavrik-saved-filter__name ui-truncate" dir="auto">
              {name}
            </span>
            <span class="ui-row__sub ui-truncate" dir="auto">
              {[words$.getValue(), lacksFields && text('FILTERS.LACKS_FIELDS')].filter(Boolean).join(' · ')}
            </span>
          </span>
        </button>
        <DialogToggle opens={openDetails} onResult={changed => isSelected && onSelect(changed)}>
          <Button kind="quiet" icon="pencil" label={text('FILTERS.DETAILS_OF', { name })} />
        </DialogToggle>
      </li>
    )
  }
})
