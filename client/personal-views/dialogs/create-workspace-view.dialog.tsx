import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { Workspace } from '#contract/lists'
import type { WorkspaceView } from '#contract/views'
import { isWorkspaceViewContainer } from '#shared/lists/resource-types'
import { createUUID } from '#shared/utils/random'
import { type UserViewOption, ViewTypes } from './view-types'

interface CreateWorkspaceViewInput {
  /** One that holds views. Without it a new one is made. */
  workspace?: Workspace | null
  parentWorkspaceIdForNewWorkspace?: number
}

/** A view over many lists that all members of a workspace see. */
export const CreateWorkspaceViewDialog = defineDialog<
  CreateWorkspaceViewInput,
  { workspace: Workspace; view: WorkspaceView }
>(
  'CreateWorkspaceViewDialog',
  { size: 'small', isForm: false, bringsField: true },
  ({ workspace$, parentWorkspaceIdForNewWorkspace$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const { selectedOrganizationId$ } = scope.service('SelectedOrganizationService')

    async function getWorkspace({ title, iconClassNames }: UserViewOption): Promise<Workspace> {
      const given = peek(workspace$)
      if (given && isWorkspaceViewContainer(given)) return given
      const parentWorkspaceId = peek(parentWorkspaceIdForNewWorkspace$) ?? null
      const place =
        parentWorkspaceId === null ? { organizationId: peek(selectedOrganizationId$) } : { parentWorkspaceId }
      const made = await store.dispatch(
        store.workspaces().create({ uuid: createUUID(), name: title, resourceType: 'viewContainer', ...place }),
        { waitForServerResponse: true },
      )
      if (parentWorkspaceId !== null)
        scope.service('NavigationCollapseService').openWorkspace({ id: parentWorkspaceId })
      return store.dispatch(store.workspace({ id: made.id }).update({ iconClassNames }))
    }
    async function create(option: UserViewOption): Promise<void> {
      const workspace = await getWorkspace(option)
      const { create } = store.workspaceView({ workspaceId: workspace.id, uuid: createUUID() })
      const view = await store.dispatch(create({ type: option.type, name: option.title }))
      void $dialog.finish({ workspace, view })
    }
    return () => (
      <>
        <DialogHeader title={text('PERSONAL_VIEWS.NEW')} />
        <DialogContent>
          <ViewTypes isShared create={create} onWaiting={$dialog.cancel} />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateWorkspaceViewDialog: typeof CreateWorkspaceViewDialog
  }
}
