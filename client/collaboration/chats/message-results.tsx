/** Messages that a search has found. Each opens its chat, and shows the message there. */
import { markText } from '#client/controls'
import { component, type Observable, text } from '#client/core'
import { Avatar, faceOf, ListRow } from '#client/ui'
import type { Activity } from '#contract/activities'
import { toSearchPattern } from '#shared/search/searched-text'
import { shorten } from '#shared/text/shorten'

interface MessageResultsProps {
  activities$: Observable<readonly Activity[]>
  highlight$: Observable<string>
  /** Instead of opening the message. */
  onChoose?: (activity: Activity) => void
  isChosenElsewhere?: boolean
}

const maxMessageLength = 160
/** What was found stands in what is shown, also of a long message. */
function excerptOf(message: string, query: string): string {
  // The position counts characters of the raw message, which is why whitespace is collapsed only
  // after the cut below.
  const start = message.search(new RegExp(toSearchPattern(query.trim()), 'i'))
  // A match at up to 80 is shown from the beginning of the message. A later one gets 40 characters
  // of context: found at 200, the excerpt begins at 160, behind an ellipsis. No match gives -1 and
  // so also the beginning.
  const from = start > maxMessageLength / 2 ? start - 40 : 0
  return `${from ? '…' : ''}${shorten(message.slice(from).replace(/\s+/g, ' '), maxMessageLength)}`
}

export const MessageResults = component<MessageResultsProps>(
  'tavrikChatActivitySearchResultRows',
  ({ activities$, highlight$, onChoose, isChosenElsewhere$ }, scope) => {
    const { getListName, getWorkspaceName, formatTimestamp, getUserStringForActivity, tellFailure } =
      scope.service('ChatService')
    const { allListsById$, allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { getActivityUser } = scope.service('TavrikActivityService')
    const { onActivitySearchResultClicked } = scope.service('OpenChatService')

    // Names where a message was written. A listId decides before a workspaceId, and an entry's
    // title is put behind the list's name. What the cache holds is preferred; the names the
    // message itself carries serve for lists and workspaces that aren't in it.
    function getPlace({
      listId,
      listName,
      workspaceId,
      workspaceName,
      listEntryUUID,
      listEntryDisplayString,
    }: Activity) {
      // The 0 is only a key to look up when there is no id; the result is used below only if
      // listId is set.
      const list = allListsById$.getValue()[listId ?? 0]
      const workspace = allWorkspacesById$.getValue()[workspaceId ?? 0]
      const chat = listId
        ? list
          ? getListName(list)
          : (listName ?? '')
        : workspace
          ? getWorkspaceName(workspace)
          : (workspaceName ?? '')
      return listEntryUUID ? `${chat} · # ${listEntryDisplayString || text('LIST_ENTRIES.UNTITLED_ENTRY')}` : chat
    }
    const choose = (activity: Activity) => {
      // isChosenElsewhere alone decides who gets the press: giving onChoose without it changes
      // nothing. Otherwise the message is opened, and a failure in that goes to tellFailure.
      if (isChosenElsewhere$.getValue()) onChoose(activity)
      else void onActivitySearchResultClicked(activity).catch(tellFailure)
    }

    return () =>
      activities$
        .getValue()
        .map(activity => (
          <ListRow
            key={activity.uuid}
            left={<Avatar {...faceOf(getActivityUser(activity))} size="l" isDecoration />}
            superTitle={<span dir="auto">{getPlace(activity)}</span>}
            title={
              <span dir="auto">
                {markText(excerptOf(activity.message ?? '', highlight$.getValue()), [highlight$.getValue().trim()])}
              </span>
            }
            subTitle={`${getUserStringForActivity(activity)} · ${formatTimestamp(activity.created_at) ?? ''}`}
            onPress={() => choose(activity)}
          />
        ))
  },
)
