/** `tavrikChatList`: the user's chats under four tabs, and a search for chats, people and messages. */
import './chat-list.css'
import { partition } from 'es-toolkit'
import {
  anyStringMatches,
  component,
  keepTrying,
  type Observable,
  ObservableValue,
  peek,
  type TextKey,
  text,
} from '#client/core'
import {
  Avatar,
  Button,
  Empty,
  faceOf,
  type Gaps,
  ListRow,
  ListSection,
  MissingLists,
  Notice,
  SearchField,
  SkeletonRows,
  Tab,
  Tabs,
} from '#client/ui'
import type { Activity } from '#contract/activities'
import type { User } from '#contract/users'
import { withoutMovedOriginals } from '#shared/activities/feed'
import { activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { type Chat, isPersonalChat, isPrivateChat, isSilent } from './chat'
import { ChatRows } from './chat-rows'
import { MessageResults } from './message-results'

interface ChatListProps {
  chats$: Observable<readonly Chat[]>
  /**
   * Gets the mouse event as well, so that the owner can prevent the default action of the click.
   */
  onChatClicked?: (click: { chat: Chat; event: MouseEvent }) => void
  selected$?: Observable<Chat | undefined>
}

type TabId = 'all' | 'unread' | 'personal' | 'hidden'
const tabs: Readonly<Record<TabId, { label: TextKey; empty: TextKey }>> = {
  all: { label: 'CHATS.ALL', empty: 'NO_CHATS' },
  unread: { label: 'CHATS.UNREAD', empty: 'NO_UNREAD_CHATS' },
  personal: { label: 'CHATS.PERSONAL', empty: 'NO_PERSONAL_CHATS' },
  hidden: { label: 'CHATS.HIDDEN', empty: 'NO_HIDDEN_CHATS' },
}
/**
 * The order of the keys above is the order of the tabs. The same array decides which stored tab id
 * is still valid.
 */
const tabIds = Object.keys(tabs) as TabId[]
const chatsPerStep = 50
const usersPerStep = 20
const maxMessages = 15
const searchDelayMs = 500

/** Somebody who was never written to is among people, not among chats. */
/** Before its messages have come nobody knows. */
const isEmptyPrivateChat = (chat: Chat) =>
  isPrivateChat(chat) &&
  !chat.lastActivity &&
  !chat.lastActivityError &&
  chat.synchronization?.wasSynchronizedAtLeastOnce === true

/**
 * A hidden chat is found under its own tab and under no other. The personal tab keeps private
 * chats in which nothing was said, while `all` and `unread` leave them out.
 */
export function getChatsOfTab(chats: readonly Chat[], tab: TabId, isUnread: (chat: Chat) => boolean): Chat[] {
  if (tab === 'hidden') return chats.filter(({ hidden_at }) => hidden_at)
  const visible = chats.filter(({ hidden_at }) => !hidden_at)
  if (tab === 'personal') return visible.filter(isPersonalChat)
  return visible.filter(chat => !isEmptyPrivateChat(chat) && (tab === 'all' || isUnread(chat)))
}

export const ChatList = component<ChatListProps>('tavrikChatList', (props, scope) => {
  const { chats$, selected$, onChatClicked } = props
  const service = scope.service('ChatService')
  const store = scope.service('TavrikStore')
  const { ensureAndOpenPrivateChat } = scope.service('OpenChatService')
  const stored$ = scope.PersistedObservableValue<string>({
    key: 'tavrik-chat-list-selected-tab-id',
    value: 'all',
    storage: scope.service('SessionStorageService'),
  })
  // Storage holds a plain string, so an id that is no longer known falls back to `all` instead of
  // breaking the lookup in `tabs`.
  const tab$ = scope.ComputedObservableValue((): TabId => tabIds.find(id => id === stored$.getValue()) ?? 'all')
  // A chat is unread if it was marked so by hand or has notifications. A chat without an entry
  // among the counts has none.
  const isUnread = (chat: Chat) =>
    service.isChatMarkedAsUnread(chat) || (service.notificationCountsPerChat$.getValue()[chat.uuid]?.total ?? 0) > 0
  const limit$ = ObservableValue(chatsPerStep)
  /** Among all, those in which nobody has written stand behind the others. */
  const isLast = (chat: Chat) => tab$.getValue() === 'all' && isSilent(chat) && !chat.pinned_at && !isUnread(chat)
  // The first half holds the chats to show on top, the second the silent ones, each in the order
  // of `chats$`. On tabs other than `all` the second half is empty, as `isLast` is false there.
  const ofTab$ = scope.ComputedObservableValue(() =>
    partition(getChatsOfTab(chats$.getValue(), tab$.getValue(), isUnread), chat => !isLast(chat)),
  )
  const shown$ = scope.ComputedObservableValue(() => ofTab$.getValue()[0].slice(0, limit$.getValue()))
  const silent$ = scope.ComputedObservableValue(() => {
    const [written, silent] = ofTab$.getValue()
    // Both halves share one limit. With a limit of 50 and 30 written chats, up to 20 silent ones
    // follow. With 60 written the difference is -10, and without `Math.max` the slice would count
    // from the end and let silent chats through too early.
    return silent.slice(0, Math.max(0, limit$.getValue() - written.length))
  })
  const hidden$ = scope.ComputedObservableValue(() => getChatsOfTab(chats$.getValue(), 'hidden', isUnread))
  // The hidden tab disappears with its last chat. Whoever stands on it is moved to `all`, or an
  // empty list would remain with no tab selected.
  scope.own(hidden$.onChange(hidden => !hidden.length && peek(tab$) === 'hidden' && stored$.setValue('all')))
  // Zero means that no number is drawn, which is what `all` is meant to get. The unread number
  // comes from the service, the others count the unread chats within their tab.
  const countOf = (id: TabId) => {
    if (id === 'all') return 0
    if (id === 'unread') return service.numberOfChatsForSelectedOrganizationWithNotifications$.getValue()
    return getChatsOfTab(chats$.getValue(), id, isUnread).filter(isUnread).length
  }

  // Searching

  const query$ = ObservableValue('')
  // The search runs at two speeds. Chats are filtered by title from `query$` with each keystroke,
  // while messages and people are requested from `late$` once typing has paused for 500 ms.
  const late$ = scope.DebouncedObservableValue(query$, searchDelayMs)
  const chatLimit$ = ObservableValue(chatsPerStep)
  const userLimit$ = ObservableValue(usersPerStep)
  // Chats that carry an error are left out of the results. A query of spaces only finds nothing,
  // in line with the view, which then shows the tabs.
  const foundChats$ = scope.ComputedObservableValue(() => {
    const query = query$.getValue().trim().toLowerCase()
    return query
      ? chats$.getValue().filter(chat => !chat.error && anyStringMatches([service.getChatTitle(chat)], query))
      : []
  })
  const shownFound$ = scope.ComputedObservableValue(() => foundChats$.getValue().slice(0, chatLimit$.getValue()))
  const isSearching$ = ObservableValue(false)
  const messages$ = ObservableValue<readonly Activity[]>([])
  const users$ = ObservableValue<readonly User[]>([])
  const hasFailed$ = ObservableValue(false)
  /** Lists whose messages were not searched. */
  const gaps$ = ObservableValue<Gaps | null>(null)
  /** What gets lost is asked for again, for as long as the same words stand there. */
  const search = keepTrying(scope, async () => {
    // Kept untrimmed, because it is compared with `late$` after the answers have come, to tell
    // whether the same words still stand there.
    const given = peek(late$)
    const query = given.trim()
    hasFailed$.setValue(false)
    gaps$.setValue(null)
    // Clearing the words also clears the results, so those of the last search do not flash up when
    // a new one begins.
    if (!query) {
      messages$.setValue([])
      users$.setValue([])
      isSearching$.setValue(false)
      return
    }
    isSearching$.setValue(true)
    const question = { loadFromCache: true, filter: activityTypes.FILTER.COMMENTS, query, limit: maxMessages }
    // `allSettled` waits for both and rejects for neither, so people can still be shown when the
    // messages fail, and the other way round.
    const [asked, askedPeople] = await Promise.allSettled([
      store.currentUser().loadActivities(question),
      store.users().search({ query, includeSelf: false }),
    ])
    // An answer to words that have changed since is dropped before it touches any state. Returning
    // instead of throwing also means that a failure for outdated words is not reported to
    // `keepTrying`.
    if (peek(late$) !== given || scope.isEnded) return
    const found = asked.status === 'fulfilled' ? asked.value : undefined
    const people = askedPeople.status === 'fulfilled' ? askedPeople.value : undefined
    // What was found for other words is no answer to these.
    messages$.setValue(withoutMovedOriginals(found?.activities ?? []).filter(({ message }) => message))
    users$.setValue((people as readonly User[] | undefined) ?? [])
    // One missing half is enough for the error notice. What the other half found is still drawn
    // below it.
    hasFailed$.setValue(!found || !people)
    const error = new TavrikError('NOT_AVAILABLE_OFFLINE')
    // Each list that could not be searched becomes a gap with the same error. If the message
    // search failed altogether there are none, and the error notice speaks for it.
    const missing = (found?.missingListIds ?? []).map(listId => ({ listId, error }))
    gaps$.setValue({ missing, retry: search })
    isSearching$.setValue(false)
    // Thrown last, when results and flags are already set, so the view is complete while
    // `keepTrying` learns of the failure. If both were rejected, the first reason is the one it
    // gets.
    for (const outcome of [asked, askedPeople]) if (outcome.status === 'rejected') throw outcome.reason
  })
  // Nothing is searched at setup. The first run comes with the first change of the delayed words.
  scope.own(late$.onChange(search))

  // Gives false when nothing is left to show, which draws nothing, so callers can place it without
  // a test of their own.
  const more = (isThere: boolean, onPress: () => void) =>
    isThere && (
      <Button kind="quiet" onPress={onPress}>
        {text('CHATS.SHOW_MORE')}
      </Button>
    )
  function drawGaps() {
    const gaps = gaps$.getValue()
    const tryAgain = (
      <Button size="s" onPress={() => gaps?.retry()}>
        {text('UI.LOADED.TRY_AGAIN')}
      </Button>
    )
    return (
      <>
        {hasFailed$.getValue() && (
          <Notice kind="error" action={tryAgain}>
            {text('UI.LOADED.FAILED.TITLE')}
          </Notice>
        )}
        {gaps && <MissingLists of={gaps} />}
      </>
    )
  }
  const drawResults = () => {
    const chats = foundChats$.getValue()
    const users = users$.getValue()
    const messages = messages$.getValue()
    // "Nothing found" is only said when it is certain. While a request runs, or `late$` still lags
    // behind `query$`, placeholder rows stand here. After a failure neither is drawn, as the
    // notice above already explains the gap.
    if (!chats.length && !users.length && !messages.length)
      return isSearching$.getValue() || late$.getValue() !== query$.getValue() ? (
        <SkeletonRows />
      ) : (
        !hasFailed$.getValue() && <Empty icon="search" title={text('CHATS.NOTHING_FOUND')} />
      )
    return (
      <>
        {chats.length > 0 && (
          <section>
            <h3 class="ui-nav-label">{text('CHATS')}</h3>
            <ChatRows chats$={shownFound$} highlight$={query$} onChatClicked={onChatClicked} selected$={selected$} />
            {more(chats.length > chatLimit$.getValue(), () => chatLimit$.setValue(peek(chatLimit$) + chatsPerStep))}
          </section>
        )}
        {users.length > 0 && (
          <ListSection header={text('CHATS.PEOPLE')}>
            {users.slice(0, userLimit$.getValue()).map(user => (
              <ListRow
                key={user.id}
                left={<Avatar {...faceOf(user)} size="l" isDecoration />}
                title={<span dir="auto">{user.fullname}</span>}
                onPress={() => {
                  // Emptying the field first brings the tabs back while the private chat is still
                  // being opened. If that fails, the service tells the user.
                  query$.setValue('')
                  void ensureAndOpenPrivateChat(user).catch(service.tellFailure)
                }}
              />
            ))}
            {more(users.length > userLimit$.getValue(), () => userLimit$.setValue(peek(userLimit$) + usersPerStep))}
          </ListSection>
        )}
        {messages.length > 0 && (
          <ListSection header={text('CHATS.MESSAGES')}>
            <MessageResults activities$={messages$} highlight$={late$} />
          </ListSection>
        )}
      </>
    )
  }

  // The trimmed query alone chooses between results and tabs. Under the tabs, the button compares
  // both halves together with the limit: of 70 chats 50 are shown first, and one press raises the
  // limit to 100 and removes the button.
  return () => (
    <div class="tavrik-chat-list">
      <div class="tavrik-chat-list__search">
        <SearchField value$={query$} placeholder={text('CHATS.SEARCH')} />
      </div>
      {query$.getValue().trim() ? (
        <div class="tavrik-chat-list__scroll ui-scroll">
          {drawGaps()}
          {drawResults()}
        </div>
      ) : (
        <>
          <Tabs label={text('CHATS')} value={tab$.getValue()} onChange={id => stored$.setValue(id)}>
            {tabIds
              .filter(id => id !== 'hidden' || hidden$.getValue().length > 0)
              .map(id => (
                <Tab key={id} of={id} count={countOf(id) || undefined}>
                  {text(tabs[id].label)}
                </Tab>
              ))}
          </Tabs>
          <div class="tavrik-chat-list__scroll ui-scroll">
            {ofTab$.getValue().flat().length > 0 ? (
              <>
                <ChatRows chats$={shown$} onChatClicked={onChatClicked} selected$={selected$} />
                {silent$.getValue().length > 0 && <h3 class="ui-nav-label">{text('CHATS.NOTHING_WRITTEN')}</h3>}
                <ChatRows chats$={silent$} onChatClicked={onChatClicked} selected$={selected$} />
              </>
            ) : service.loading$.getValue() ? (
              <SkeletonRows />
            ) : (
              <Empty icon="message-circle" title={text(tabs[tab$.getValue()].empty)} />
            )}
            {more(ofTab$.getValue().flat().length > limit$.getValue(), () =>
              limit$.setValue(peek(limit$) + chatsPerStep),
            )}
          </div>
        </>
      )}
    </div>
  )
})
