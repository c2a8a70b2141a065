/*
 * Opens the chat of a whole list: takes the list's id and hands drawChatOf a function that gets
 * the list from the live cache.
 */
import { peek } from '#client/core'
import { defineDialog } from '#client/ui'
import { chatDialogOptions, drawChatOf } from './chat-dialogs'

export const ListChatDialog = defineDialog<{ listId: number }>(
  'ListChatDialog',
  chatDialogOptions,
  ({ listId$ }, scope, $dialog) =>
    drawChatOf(scope, $dialog, async () => ({
      list: await scope.service('WorkspacesAndListsLiveCache').getList({ id: peek(listId$) }),
    })),
)

declare module '#client/ui' {
  interface Dialogs {
    ListChatDialog: typeof ListChatDialog
  }
}
