import { ObservableValue, peek, text } from '#client/core'
import { DefaultListFilter, type ListFilter } from '#client/filters'
import type { SelectedFilterRequest } from '#client/lists'
import { DialogContent, DialogHeader, defineDialog, Tab, Tabs } from '#client/ui'
import { FilterEditor } from './filter-editor'
import { SavedFilters } from './saved-filters'

type TabName = 'new' | 'saved'

/** By what a list is filtered: a filter that nobody saved, or one of those that the list keeps. The entries behind it follow at once. */
export const SelectedFilterDialog = defineDialog<SelectedFilterRequest>(
  'SelectedFilterDialog',
  { isForm: false, size: 'medium', maxWidthInDropdownMode: 650, title: () => text('FILTERS.FILTERS_POPUP.TITLE') },
  (props, scope, $dialog) => {
    const { list$, listElements$, onFilterChanged, offerToSaveFilter$ } = props
    const savedFilters$ = props.savedFilters$
    const selected$ = ObservableValue(peek(props.filter$))
    const tab$ = ObservableValue<TabName>(peek(selected$).isStatic ? 'new' : 'saved')
    const { currentUser$ } = scope.service('AuthenticationService')
    const hasSaved$ = scope.ComputedObservableValue(() => (savedFilters$.getValue() ?? []).length > 0)
    const makeFilter = () => DefaultListFilter({ currentUser: peek(currentUser$), list: peek(list$) })

    let stopFollowing = () => {}
    function select(filter: ListFilter): void {
      selected$.setValue(filter)
      follow(filter)
      onFilterChanged(filter)
      if (!filter.isStatic) tab$.setValue('saved')
    }
    function follow(filter: ListFilter): void {
      stopFollowing()
      stopFollowing = filter.onChange(() => onFilterChanged(filter))
    }
    follow(peek(selected$))
    scope.own(() => stopFollowing())

    scope.own(tab$.onChange(tab => tab === 'new' && !peek(selected$).isStatic && select(makeFilter())))
    // With the last saved filter its tab goes, too.
    scope.own(hasSaved$.onChange(hasSaved => !hasSaved && tab$.setValue('new')))

    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const canSave = () =>
      offerToSaveFilter$.getValue() !== false &&
      scope.service('appConfig').get('supportsListFilters') &&
      hasPermissionsInResource({ listId: list$.getValue().id, permissions: ['createListFilters'] })
    const drawTabs = () => (
      <Tabs value$={tab$} label={text('FILTERS.FILTERS_POPUP.TITLE')}>
        <Tab of="new">{text('FILTERS.NEW')}</Tab>
        <Tab of="saved" count={savedFilters$.getValue().length}>
          {text('FILTERS.SAVED')}
        </Tab>
      </Tabs>
    )
    return () => {
      const selected = selected$.getValue()
      const list = list$.getValue()
      const listElements = listElements$.getValue()
      return (
        <>
          <DialogHeader title={hasSaved$.getValue() ? drawTabs() : text('FILTERS.FILTERS_POPUP.TITLE')} />
          <DialogContent class="tavrik-filter-dialog">
            {tab$.getValue() === 'saved' ? (
              <SavedFilters
                list={list}
                listElements={listElements}
                savedFilters$={savedFilters$}
                selected={selected}
                onSelect={select}
              />
            ) : (
              <FilterEditor
                key={selected.uuid ?? 'new'}
                filter={selected}
                list={list}
                listElements={listElements}
                dialogContainerKey={$dialog.containerKey}
                canClear
                canSave={canSave()}
                onClear={() => select(makeFilter())}
                onSaved={select}
              />
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SelectedFilterDialog: typeof SelectedFilterDialog
  }
}
