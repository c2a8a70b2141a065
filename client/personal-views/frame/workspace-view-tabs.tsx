import { allIdOf, component, ObservableValue, peek, TavPortal } from '#client/core'
import { type SavedViews, SavedViewTabs } from '#client/lists'
import { navigationBarRegions } from '#client/navigation'
import type { WorkspaceView } from '#contract/views'
import { makeViewRights, type ViewModel } from './open-view'

/** The saved views of a workspace that holds views. */
export const WorkspaceViewTabs = component<{ view: ViewModel }>('tavrikWorkspaceViewTabs', ({ view$ }, scope) => {
  const open = peek(view$)
  const workspaceId = open.workspaceId as number
  const store = scope.service('TavrikStore')
  const urls = scope.service('TavrikUrlService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { isGuest } = scope.service('AuthenticationService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const views$ = ObservableValue<readonly WorkspaceView[]>([])
  scope.own(store.workspaceViews({ workspaceId }).stream(views => views$.setValue(views)))
  const may = (permission: 'createWorkspaceViews' | 'reorderWorkspaceViews') =>
    !isGuest() && hasPermissionsInResource({ workspaceId, permissions: [permission] })

  const saved: SavedViews = {
    views$,
    openUuid$: ObservableValue(open.uuid),
    placeOf(view) {
      const { name, params } = peek(urls.state$)
      return name === 'workspace.entry'
        ? { name, params: { ...params, v: allIdOf(view) } }
        : urls.getWorkspaceState({ viewShortId: allIdOf(view) })
    },
    canCreate: () => may('createWorkspaceViews'),
    canReorder: () => may('reorderWorkspaceViews'),
    canSetUp: makeViewRights(scope),
    reorder: move => store.dispatch(store.workspaceViews({ workspaceId }).reorder(move)),
    async create(options) {
      const workspace = peek(allWorkspacesById$)[workspaceId]
      const made = await dialogs.show('CreateWorkspaceViewDialog', { workspace }, options)
      if (made) void urls.goToWorkspaceState({ viewShortId: allIdOf(made.view) })
      return made?.view
    },
    makeSettingsDialog: (view, options) => dialogs.createDialog('UserViewDetailsDialog', { view }, options),
  }
  return () =>
    views$.getValue().length > 1 || saved.canCreate() ? (
      <TavPortal to={navigationBarRegions.tabSelection}>{() => <SavedViewTabs saved={saved} />}</TavPortal>
    ) : null
})
