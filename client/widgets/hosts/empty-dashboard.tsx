import { component, ignoreCancel, text } from '#client/core'
import { NavigationBar } from '#client/navigation'
import { Button, Empty, PlaceholderImage } from '#client/ui'

/** A workspace for views that has none, such as after the last one was deleted. */
export const EmptyDashboard = component('tavrikEmptyDashboard', (_, scope) => {
  const { workspace$ } = scope.service('NavigationBarParameterService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const urls = scope.service('TavrikUrlService')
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
