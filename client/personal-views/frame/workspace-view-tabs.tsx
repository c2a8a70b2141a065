import {
  allIdOf,
  component,
  getIconClassNamesForViewType,
  ignoreCancel,
  ObservableValue,
  peek,
  TavPortal,
  text,
} from '#client/core'
import { navigationBarRegions } from '#client/navigation'
import { Button, iconOf, Tab, Tabs } from '#client/ui'
import type { WorkspaceView } from '#contract/views'
import type { ViewModel } from './open-view'

/** The views of a workspace that holds views. Whoever may adds one. */
export const WorkspaceViewTabs = component<{ view: ViewModel }>('tavrikWorkspaceViewTabs', ({ view$ }, scope) => {
  const view = peek(view$)
  const workspaceId = view.workspaceId as number
  const store = scope.service('TavrikStore')
  const urls = scope.service('TavrikUrlService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const views$ = ObservableValue<readonly WorkspaceView[]>([])
  scope.own(store.workspaceViews({ workspaceId }).stream(views => views$.setValue(views)))

  function open(uuid: string): void {
    const next = peek(views$).find(each => each.uuid === uuid)
    if (next) void urls.goToWorkspaceState({ viewShortId: allIdOf(next) })
  }
  function create(event: MouseEvent): void {
    const workspace = peek(allWorkspacesById$)[workspaceId]
    scope
      .service('TavrikUiDialogService')
      .createDialog('CreateWorkspaceViewDialog', { workspace })
      .open({ toggleElement: event.currentTarget as Element })
      .then(({ view: made }) => urls.goToWorkspaceState({ viewShortId: allIdOf(made) }))
      .catch(ignoreCancel)
  }
  return () => {
    const views = views$.getValue()
    const canAdd = hasPermissionsInResource({ workspaceId, permissions: ['createWorkspaceViews'] })
    if (views.length < 2 && !canAdd) return null
    return (
      <TavPortal to={navigationBarRegions.tabSelection}>
        {() => (
          <>
            <Tabs value={view.uuid} onChange={open} label={text('LIST.VIEWS')}>
              {views$.getValue().map(({ uuid, type, name }) => (
                <Tab key={uuid} of={uuid} icon={iconOf(getIconClassNamesForViewType(type))}>
                  <span class="ui-truncate">{name}</span>
                </Tab>
              ))}
            </Tabs>
            {canAdd && <Button kind="quiet" icon="plus" label={text('LIST.NEW_VIEW')} onPress={create} />}
          </>
        )}
      </TavPortal>
    )
  }
})
