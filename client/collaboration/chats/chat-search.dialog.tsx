/*
 * Shows a search field in a small dialog and lists the matching messages of one chat. What is
 * typed goes into query$, reaches late$ after a pause of 200 ms, and from there drives both the
 * search and the marking of hits. Choosing a message ends the dialog with that activity as its
 * result.
 */
import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Empty, Loaded, load, SearchField } from '#client/ui'
import type { Activity } from '#contract/activities'
import type { ChatPlace } from './chat'
import { openChatHistory } from './chat-history'
import { MessageResults } from './message-results'

const searchDelayMs = 200

/** Finds a message in one chat, and leads to it. */
export const ChatSearchDialog = defineDialog<{ place: ChatPlace }, Activity>(
  'ChatSearchDialog',
  { size: 'small', isForm: false, title: () => text('CHATS.SEARCH_MESSAGES') },
  ({ place$ }, scope, $dialog) => {
    const { onActivitySearchResultClicked } = scope.service('OpenChatService')
    const { tellFailure } = scope.service('ChatService')
    const query$ = ObservableValue('')
    const late$ = scope.DebouncedObservableValue(query$, searchDelayMs)
    // The place is read once, so the search stays with the chat that the dialog was opened for.
    const found = load(scope, [late$], openChatHistory(scope, peek(place$)).search)
    const choose = (activity: Activity) => {
      // The dialog is finished without waiting for the message to open, so a failure is reported
      // through tellFailure.
      void $dialog.finish(activity)
      void onActivitySearchResultClicked(activity).catch(tellFailure)
    }
    return () => (
      <>
        <DialogHeader />
        <DialogContent>
          <SearchField value$={query$} autofocus placeholder={text('CHATS.SEARCH_MESSAGES')} />
          <Loaded of={found} empty={<Empty icon="search" title={text('CHATS.NOTHING_FOUND')} />}>
            {activities => (
              <MessageResults
                activities$={ObservableValue(activities)}
                highlight$={late$}
                onChoose={choose}
                isChosenElsewhere
              />
            )}
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ChatSearchDialog: typeof ChatSearchDialog
  }
}
