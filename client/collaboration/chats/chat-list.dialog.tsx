/*
 * Wraps the chat list in a dialog and turns a click on a chat into a second dialog on top. The
 * list stays open beneath it, while starting a new chat closes it.
 */
import './chat-dialogs.css'
import { text } from '#client/core'
import { Button, DialogHeader, defineDialog } from '#client/ui'
import type { Chat } from './chat'
import { ChatList } from './chat-list'
import { openChatDialog } from './open-chat-service'

/** All chats, where there are no docked windows. */
export const ChatListDialog = defineDialog(
  'ChatListDialog',
  { isForm: false, title: () => text('CHATS') },
  (_, scope, $dialog) => {
    const { chatsForSelectedOrganization$ } = scope.service('ChatService')
    const dialogs = scope.service('TavrikUiDialogService')
    // The list closes only when the promise of the other dialog is fulfilled. A rejection is
    // swallowed and leaves the list as it was.
    const create = () =>
      void dialogs
        .createDialog('StartNewChatDialog')
        .open()
        .then(
          () => $dialog.cancel(),
          () => {},
        )
    /** Above this one: whoever closes it goes on to the next. */
    function open({ chat, event }: { chat: Chat; event: MouseEvent }): void {
      // A chat that carries an error is not opened, and its click keeps the default action because
      // this returns first.
      if (chat.error) return
      event.preventDefault()
      // The entry's id is renamed, as `openChatDialog` takes it under another spelling.
      const { workspaceId, listId, listEntryUuid: listEntryUUID } = chat
      void openChatDialog(dialogs, { workspaceId, listId, listEntryUUID })
    }
    return () => (
      <>
        <DialogHeader
          title={text('CHATS')}
          cancel={
            <Button kind="quiet" icon="x" label={text('UI.DIALOG.CLOSE')} onPress={() => void $dialog.cancel()} />
          }
          submit={<Button kind="quiet" icon="pencil-plus" label={text('NEW_CHAT')} onPress={create} />}
        />
        <div class="tavrik-chat-dialog__content">
          <ChatList chats$={chatsForSelectedOrganization$} onChatClicked={open} />
        </div>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ChatListDialog: typeof ChatListDialog
  }
}
