import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Empty, Loaded, load, SearchField } from '#client/ui'
import type { Activity } from '#contract/activities'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { ChatPlace } from './chat'
import { MessageResults } from './message-results'

const searchDelayMs = 200

/** Finds a message in one chat, and leads to it. Without a chat it looks through all of them. */
export const ChatSearchDialog = defineDialog<{ place?: ChatPlace }, Activity>(
  'ChatSearchDialog',
  { size: 'small', isForm: false, title: () => text('CHATS.SEARCH_MESSAGES') },
  ({ place$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const { onActivitySearchResultClicked } = scope.service('OpenChatService')
    const query$ = ObservableValue('')
    const late$ = scope.DebouncedObservableValue(query$, searchDelayMs)
    const { listId, listEntryUuid, workspaceId } = peek(place$) ?? {}
    const question = { loadFromCache: true, filter: activityTypes.FILTER.COMMENTS, limit: 50 }
    const ask = (query: string) => {
      const asked = { ...question, query: query.trim() || undefined }
      if (listId && listEntryUuid) return store.entry({ listId, uuid: listEntryUuid }).loadActivities(asked)
      if (listId) return store.list({ id: listId }).loadActivities(asked)
      return workspaceId
        ? store.workspace({ id: workspaceId }).loadActivities(asked)
        : store.currentUser().loadActivities(asked)
    }
    // What has only files has no words to be found by.
    const found = load(scope, [late$], async query =>
      (await ask(query)).activities.filter(({ message, deprecated_at }) => message && !deprecated_at),
    )
    const choose = (activity: Activity) => {
      void $dialog.finish(activity)
      void onActivitySearchResultClicked(activity)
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
