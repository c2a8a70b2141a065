import { component, type Observable, ObservableValue, peek, text } from '#client/core'
import { Button, isConfirmed, Notice } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { isWorkspaceFolder } from '#shared/lists/resource-types'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'

/**
 * Folders once had widgets of their own. One that still holds some offers to make a dashboard of them. The shell says
 * what fails.
 */
export const FormerDashboard = component<{ workspace$: Observable<Workspace> }>(
  'tavrikFormerFolderDashboard',
  ({ workspace$ }, scope) => {
    const store = scope.service('TavrikStore')
    const id = peek(workspace$).id
    const isMigrating$ = ObservableValue(false)
    const clear = () => store.dispatch(store.workspace({ id }).update({ settings: { projectsWidgets: null } }))

    /** The folder keeps its widgets until the server has them in their new place. */
    async function migrate(): Promise<void> {
      const folder = peek(workspace$)
      const title = text('VIEW_MODI.WIDGETS')
      const made = await store.dispatch(
        store
          .workspaces()
          .create({ name: `${folder.name} - ${title}`, resourceType: 'viewContainer', parentWorkspaceId: id }),
      )
      const settings = {
        widgets: folder.settings?.projectsWidgets,
        sourceFilter: { mode: 'allowList', listIds: [], workspaceIds: [id], organizationIds: [] },
      }
      const view = store.workspaceView({ workspaceId: made.id, uuid: createUUID() })
      await store.dispatch(view.create({ type: viewTypes.USER_WIDGETS, name: title, settings }), {
        waitForServerResponse: true,
      })
      await clear()
    }
    async function migrateOnce(): Promise<void> {
      isMigrating$.setValue(true)
      await Promise.allSettled([migrate()])
      isMigrating$.setValue(false)
    }
    async function drop(): Promise<void> {
      const question = scope
        .service('TavrikConfirmService')
        .confirmDelete({ title: text('MIGRATE_LEGACY_WORKSPACE_DASHBOARD.CONFIRM_DELETE') })
      if (await isConfirmed(question)) await Promise.allSettled([clear()])
    }

    return () => {
      const workspace = workspace$.getValue()
      const mayChange = scope
        .service('UserAccessService')
        .hasPermissionsInResource({ workspaceId: id, permissions: ['updateWorkspace'] })
      if (!isWorkspaceFolder(workspace) || workspace.settings?.projectsWidgets == null || !mayChange) return null
      const actions = (
        <>
          <Button size="s" kind="quiet" disabled={isMigrating$.getValue()} onPress={drop}>
            {text('BUTTONS.DELETE')}
          </Button>
          <Button size="s" isBusy={isMigrating$.getValue()} onPress={migrateOnce}>
            {text('FOLDER.FORMER_DASHBOARD.MOVE')}
          </Button>
        </>
      )
      return <Notice action={actions}>{text('FOLDER.FORMER_DASHBOARD.TEXT')}</Notice>
    }
  },
)
