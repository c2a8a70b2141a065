import { peek } from '#client/core'
import { defineDialog } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { chatDialogOptions, drawChatOf } from './chat-dialogs'

export const WorkspaceChatDialog = defineDialog<{ workspaceId?: number; workspace?: Workspace | null }>(
  'WorkspaceChatDialog',
  chatDialogOptions,
  ({ workspaceId$, workspace$ }, scope, $dialog) =>
    drawChatOf(scope, $dialog, async () => ({
      workspace:
        peek(workspace$) ??
        (await scope.service('WorkspacesAndListsLiveCache').getWorkspace({ id: peek(workspaceId$) })),
    })),
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceChatDialog: typeof WorkspaceChatDialog
  }
}
