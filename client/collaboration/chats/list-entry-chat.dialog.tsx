/*
 * Opens the chat of one entry in a list. A caller can hand over the list and the entry themselves
 * or just their ids; whichever object is absent is loaded in the function given to drawChatOf.
 */
import { peek } from '#client/core'
import { defineDialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { chatDialogOptions, drawChatOf } from './chat-dialogs'

interface ListEntryChatInput {
  listId?: number
  listEntryUUID?: string
  list?: List
  listEntry?: ListEntry
}

export const ListEntryChatDialog = defineDialog<ListEntryChatInput>(
  'ListEntryChatDialog',
  chatDialogOptions,
  ({ listId$, listEntryUUID$, list$, listEntry$ }, scope, $dialog) =>
    drawChatOf(scope, $dialog, async () => {
      const list = peek(list$)
      const listEntry = peek(listEntry$)
      // The id of a given object wins over listId: with a listEntry of list 7 and no list, list 7
      // is loaded even if listId says 3.
      const listId = list?.id ?? listEntry?.listId ?? (peek(listId$) as number)
      return {
        list: list ?? (await scope.service('WorkspacesAndListsLiveCache').getList({ id: listId })),
        listEntry:
          listEntry ??
          (await scope
            .service('TavrikStore')
            .entry({ listId, uuid: peek(listEntryUUID$) as string })
            .load()),
      }
    }),
)

declare module '#client/ui' {
  interface Dialogs {
    ListEntryChatDialog: typeof ListEntryChatDialog
  }
}
