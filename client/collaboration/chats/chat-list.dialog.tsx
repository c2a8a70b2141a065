import './chat-dialogs.css'
import { text } from '#client/core'
import { Button, DialogHeader, defineDialog } from '#client/ui'
import { ChatList } from './chat-list'

/** All chats, where there are no docked windows. */
export const ChatListDialog = defineDialog(
  'ChatListDialog',
  { isForm: false, title: () => text('CHATS') },
  (_, scope, $dialog) => {
    const { chatsForSelectedOrganization$ } = scope.service('ChatService')
    const dialogs = scope.service('TavrikUiDialogService')
    const create = () =>
      void dialogs
        .createDialog('StartNewChatDialog')
        .open()
        .then(
          () => $dialog.cancel(),
          () => {},
        )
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
          <ChatList chats$={chatsForSelectedOrganization$} onChatClicked={() => void $dialog.cancel()} />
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
