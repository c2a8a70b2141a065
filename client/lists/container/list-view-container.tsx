/** One view of the open list: its component, or what it still lacks. */
import type { FunctionComponent } from 'preact'
import { component, peek, text } from '#client/core'
import { Empty, Loaded, load } from '#client/ui'
import { viewTypes } from '#shared/views/view-types'
import { FilterBar } from '../bar/filter-bar'
import { SelectionBar } from '../bar/selection-bar'
import { followReading } from '../entry-rights'
import type { ListViewContext, ListViewProps } from '../views/define-list-view'
import { findListView, findMissingFields } from '../views/found-views'
import { ClosedEntries } from './closed-entries'
import { RequiredFields } from './required-fields'

interface ListViewContainerProps {
  context: ListViewContext
}

export const ListViewContainer = component<ListViewContainerProps>('tavrikListViewContainer', ({ context$ }, scope) => {
  const context = peek(context$)
  const { list$, listElements$, view, rights } = context
  const store = scope.service('TavrikStore')
  const definition = findListView(view.type)
  const missing$ = scope.DistinctObservableValue(() => findMissingFields(definition, listElements$.getValue()))
  const isOutOfReach$ = scope.ComputedObservableValue(() => !definition.worksOffline && !store.isOnline$.getValue())
  const { FORM, WIDGETS } = viewTypes
  const showsEntries = view.type !== FORM && view.type !== WIDGETS
  const listId = peek(list$).id
  const reads$ = followReading(scope, listId)
  const adds$ = scope.setupObservableValue(
    store.currentUser().setupObservablePermissions({ listId, permissions: ['createListEntries'] }),
  )
  // What is on the screen stays there when the connection ends.
  let wasShown = false
  const screen = load(scope, definition.component)
  // While somebody listens, the view follows what others make of it.
  scope.own(view.onChange(() => {}))

  const drawView = (View: FunctionComponent<ListViewProps>) => {
    if (!wasShown && isOutOfReach$.getValue()) {
      return (
        <Empty
          icon="cloud-off"
          title={text('VIEW_NOT_SUPPORED_MESSAGES.VIEW_NOT_SUPPORED')}
          text={text('VIEW_NOT_SUPPORED_MESSAGES.OFFLINE', { viewName: view.name })}
        />
      )
    }
    const canAdd = adds$.getValue()
    if (showsEntries && reads$.getValue() === false && canAdd !== undefined)
      return <ClosedEntries list={list$.getValue()} canAdd={canAdd} />
    if (missing$.getValue().length)
      return <RequiredFields list$={list$} listElements$={listElements$} missing$={missing$} />
    wasShown = true
    return <View context={context} />
  }
  return () => (
    <div class="tavrik-list-view-container">
      {!definition.fillsBar && <FilterBar list$={list$} listElements$={listElements$} view={view} />}
      <Loaded of={screen}>{drawView}</Loaded>
      {!definition.fillsBar && <SelectionBar rights={rights} />}
    </div>
  )
})
