import { allIdOf, component, type Observable, peek } from '#client/core'
import type { List } from '#contract/lists'
import type { ListView as StoredView } from '#contract/views'
import { viewTypes } from '#shared/views/view-types'
import { followReading } from '../entry-rights'
import type { OpenListView } from '../open-view'
import { type SavedViews, SavedViewTabs } from './saved-view-tabs'

interface ViewTabsProps {
  list$: Observable<List>
  views$: Observable<readonly StoredView[]>
  view: OpenListView
}

/** The saved views of the list. */
export const ViewTabs = component<ViewTabsProps>('tavrikViewTabs', ({ list$, views$, view$ }, scope) => {
  const urls = scope.service('TavrikUrlService')
  const dialogs = scope.service('TavrikUiDialogService')
  const store = scope.service('TavrikStore')
  const ViewModel = scope.service('ViewModel')
  const { isGuest, getCurrentUserId } = scope.service('AuthenticationService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const listId = peek(list$).id
  const may = (permission: 'createListViews' | 'reorderListViews' | 'updateListViews') =>
    !isGuest() && hasPermissionsInResource({ listId, permissions: [permission] })

  const readsEntries$ = followReading(scope, listId)
  const saved: SavedViews = {
    // Whoever may only add entries finds nothing in the others.
    views$: scope.ComputedObservableValue(() =>
      readsEntries$.getValue() === false
        ? views$.getValue().filter(({ type, uuid }) => type === viewTypes.FORM || uuid === view$.getValue().uuid)
        : views$.getValue(),
    ),
    openUuid$: scope.DistinctObservableValue(() => view$.getValue().uuid),
    placeOf(view) {
      const place = { viewShortId: allIdOf(view) }
      return peek(urls.state$).name === 'list.entry' ? urls.getEntryState(place) : urls.getViewState(place)
    },
    canCreate: () => may('createListViews'),
    canReorder: () => may('reorderListViews'),
    // What readers choose is theirs until they leave: it shows in the open view alone, and a form is set up for others.
    canSetUp: ({ uuid, type, userId }) =>
      may('updateListViews') ||
      (!isGuest() && (userId === getCurrentUserId() || (uuid === view$.getValue().uuid && type !== viewTypes.FORM))),
    reorder: move => store.dispatch(store.listViews({ listId }).reorder(move)),
    create: options => dialogs.show('CreateListViewDialog', { list: peek(list$) }, options),
    makeSettingsDialog(view, options) {
      // The open one is shown as it is being changed.
      const open = peek(view$)
      const given = { list: peek(list$), view: open.uuid === view.uuid ? open : new ViewModel(view) }
      return dialogs.createDialog('ViewSettingsDialog', given, options)
    },
  }
  return () => <SavedViewTabs saved={saved} />
})
