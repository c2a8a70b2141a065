import { peek } from '#client/core'
import { defineDialog } from '#client/ui'
import { chatDialogOptions, drawChatOf } from './chat-dialogs'

export const ListChatDialog = defineDialog<{ listId: number }>(
  'ListChatDialog',
  chatDialogOptions,
  ({ listId$ }, scope) =>
    drawChatOf(scope, async () => ({
      list: await scope.service('WorkspacesAndListsLiveCache').getList({ id: peek(listId$) }),
    })),
)

declare module '#client/ui' {
  interface Dialogs {
    ListChatDialog: typeof ListChatDialog
  }
}
