import { peek, text } from '#client/core'
import { rightsOnWorkspace } from '#client/lists'
import { defineDialog } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { placeSettings } from './place-settings'

/** The settings of one workspace. */
export const WorkspaceDialog = defineDialog<{ workspace: Workspace }>(
  'WorkspaceDialog',
  { size: 'medium', isForm: false },
  ({ workspace$ }, scope, $dialog) => {
    const [store, actions] = [scope.service('TavrikStore'), scope.service('WorkspaceActionsService')]
    const { id = Number.NaN, resourceType: workspaceType } = peek(workspace$)
    return placeSettings<Workspace>(scope, $dialog, {
      place$: scope.ComputedObservableValue(
        () => scope.service('WorkspacesAndListsLiveCache').allWorkspacesById$.getValue()[id],
      ),
      resourceType: 'workspace',
      describe: workspace => ({
        ...rightsOnWorkspace(scope, workspace),
        title: text('PLACE_SETTINGS.OF_WORKSPACE', { workspaceType }),
        archiveTitle: text('PLACE_SETTINGS.ARCHIVE_WORKSPACE', { workspaceType }),
        folderId: workspace.parentWorkspaceId,
      }),
      rename: (_, name) => store.dispatch(store.workspace({ id }).update({ name })),
      move: actions.moveWorkspace,
      archive: actions.deprecateWorkspace,
    })
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceDialog: typeof WorkspaceDialog
  }
}
