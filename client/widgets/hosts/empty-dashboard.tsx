import { component, ignoreCancel, peek, text } from '#client/core'
import { NavigationBar } from '#client/navigation'
import { Button, Empty, PlaceholderImage } from '#client/ui'

/** A workspace for views that has none, such as after the last one was deleted. It opens the first that comes. */
export const EmptyDashboard = component('tavrikEmptyDashboard', (_, scope) => {
  const { workspace$ } = scope.service('NavigationBarParameterService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const urls = scope.service('TavrikUrlService')
  const { id: workspaceId } = peek(workspace$) ?? {}
  // There may be others already: an old link can name one that is gone.
  const openFirst = (views: readonly object[]) => {
    if (views.length) void urls.goToWorkspaceState({ options: { reload: true, location: 'replace' } })
  }
  if (workspaceId !== undefined)
    scope.own(scope.service('TavrikStore').workspaceViews({ workspaceId }).stream(openFirst))
  async function create(): Promise<void> {
    const workspace = workspace$.getValue()
    if (!workspace) return
    const made = await scope
      .service('TavrikUiDialogService')
      .createDialog('CreateWorkspaceViewDialog', { workspace })
      .open()
      .catch(ignoreCancel)
    if (made) await urls.goToWorkspaceState({ viewShortId: made.view.shortId ?? made.view.uuid })
  }
  return () => {
    const workspaceId = workspace$.getValue()?.id
    const mayCreate =
      workspaceId !== undefined && hasPermissionsInResource({ workspaceId, permissions: ['createWorkspaceViews'] })
    return (
      <main class="ui-sheet">
        <NavigationBar hasLine />
        <Empty
          image={<PlaceholderImage resourceType="workspace" workspaceType="dashboards" />}
          title={text('WIDGETS.NO_VIEWS.TITLE')}
          text={text('WIDGETS.NO_VIEWS.TEXT')}
        >
          {mayCreate && (
            <Button kind="primary" icon="plus" onPress={() => void create()}>
              {text('WIDGETS.NO_VIEWS.CREATE')}
            </Button>
          )}
        </Empty>
      </main>
    )
  }
})
