/** Chats as rows: what each is called, what was last said, who is typing, and what is new. */
import { markText } from '#client/controls'
import {
  carryOut,
  component,
  directive,
  findService,
  type Observable,
  peek,
  restingPress,
  TavRepeat,
  tavrikIsOnMobilePhone,
  text,
  writeWithName,
} from '#client/core'
import { describeError } from '#client/shell'
import {
  Button,
  Count,
  classes,
  DialogToggle,
  followCollaborators,
  Icon,
  isConfirmed,
  MenuDialog,
  type MenuItem,
  type MenuItems,
  SwipeMenu,
  swipeActions,
} from '#client/ui'
import type { User } from '#contract/users'
import { activityTypes } from '#shared/constants/data-model/activities'
import { type Chat, getChatLiveActionKey, isPrivateChat } from './chat'
import { placeOfChat } from './read-state'
import { ChatResourceIcon } from './resource-icon'

interface ChatRowsProps {
  chats$: Observable<readonly Chat[]>
  /** Is marked in the titles. */
  highlight$?: Observable<string>
  /** Keeps the row from opening the chat's page by preventing the click's default. */
  onChatClicked?: (click: { chat: Chat; event: MouseEvent }) => void
  selected$?: Observable<Chat | undefined>
}

interface RowProps extends Omit<ChatRowsProps, 'chats$'> {
  chat$: Observable<Chat>
  users$: Observable<readonly User[]>
}

const ChatRow = component<RowProps>('tavrikChatRow', (props, scope) => {
  const { chat$, users$, highlight$, selected$, onChatClicked } = props
  const service = scope.service('ChatService')
  const urls = scope.service('TavrikUrlService')
  const meetings = scope.service('TavrikMeetingService')
  const events = scope.service('TavrikGlobalEventService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { isOnline$ } = scope.service('TavrikStore')
  // The one service here that may be absent, which is why isDownloadWaiting reads its status with
  // ?. and then goes by the connection alone.
  const synchronization = findService(scope.service('Injector'), 'SynchronizationService')
  // What concerns another chat renders nothing here.
  const count$ = scope.DistinctObservableValue(
    () => service.notificationCountsPerChat$.getValue()[chat$.getValue().uuid] ?? { total: 0, nonMuted: 0 },
  )
  // Takes the first live action of this chat. While it gives a text, that text stands in the
  // second line in place of the last message.
  const live$ = scope.ComputedObservableValue(() => {
    const chat = chat$.getValue()
    return service.getLiveActionStringForChat({
      action: service.liveActionsPerChat$.getValue()[getChatLiveActionKey(chat) ?? '']?.[0],
      workspace: chat.workspace,
      users: users$.getValue(),
    })
  })
  const hasMeeting$ = scope.ComputedObservableValue(() => Boolean(meetings.findMeetingOf(chat$.getValue())))
  // Compared by uuid and not by object, so that the row stays selected when the chat is replaced
  // by a newer object with the same uuid. Without a selection the comparison is with undefined and
  // gives false.
  const isSelected$ = scope.ComputedObservableValue(() => selected$.getValue()?.uuid === chat$.getValue().uuid)

  // Takes the uuid and not the chat: the answer to the question may come much later, and it has to
  // apply to the chat that was asked about, whatever chat$ holds by then.
  async function hide(uuid: string): Promise<void> {
    const question = scope.service('TavrikConfirmService').confirm({
      title: text('HIDE_CHAT'),
      text: text('HIDE_CHAT_EXPLANATION'),
      okButtonText: text('CHATS.HIDE'),
    })
    if (await isConfirmed(question)) await service.setChatIsHidden({ uuid, hidden: true })
  }
  /** What is done most: a swipe uncovers it on phones. */
  function mainItems(): Record<'pin' | 'mute' | 'read' | 'hide' | 'remove', MenuItem> {
    const chat = chat$.getValue()
    const { uuid } = chat
    // Notifications and the user's own mark both count as unread, as in the rendering below. A
    // chat with a total of 0 that was marked by hand therefore offers to be marked as read, and
    // markChatAsRead clears both.
    const isUnread = count$.getValue().total > 0 || service.isChatMarkedAsUnread(chat)
    const isPinned = Boolean(chat.pinned_at)
    const isMuted = service.isChatMuted(chat)
    const isHidden = service.isChatHidden(chat)
    return {
      pin: {
        title: text(isPinned ? 'CHATS.UNPIN' : 'CHATS.PIN'),
        icon: isPinned ? 'pinned-off' : 'pin',
        // The press sets the opposite of the state read when the items were built, so it does what
        // the title promised, even if the chat has changed since.
        onPress: () => void service.setChatIsPinned({ uuid, pinned: !isPinned }),
      },
      mute: {
        title: text(isMuted ? 'CHATS.UNMUTE' : 'CHATS.MUTE'),
        icon: isMuted ? 'bell' : 'bell-off',
        onPress: () => void service.setChatIsMuted({ uuid, muted: !isMuted }),
      },
      read: {
        title: text(isUnread ? 'CHATS.MARK_READ' : 'CHATS.MARK_UNREAD'),
        icon: isUnread ? 'mail-opened' : 'mail',
        onPress: () => void (isUnread ? service.markChatAsRead({ uuid }) : service.markChatAsUnread({ uuid })),
      },
      hide: isHidden
        ? {
            title: text('CHATS.SHOW'),
            icon: 'eye',
            onPress: () => void service.setChatIsHidden({ uuid, hidden: false }),
          }
        : { title: text('CHATS.HIDE'), icon: 'eye-off', onPress: () => void hide(uuid) },
      remove: { title: text('CHATS.REMOVE'), icon: 'x', onPress: () => void service.deleteEntryChat({ uuid }) },
    }
  }
  const items = (): MenuItems => {
    const chat = chat$.getValue()
    // From here on hide is the menu item and no longer the function that asks first.
    const { pin, mute, read, hide, remove } = mainItems()
    const isOfEntry = Boolean(chat.listEntryUuid)
    // What does not apply stands as false in the list. A hidden chat of a list, without an error,
    // gives pin, mute, read, false, the item that shows it again, details, false, false.
    return [
      pin,
      mute,
      read,
      !service.isChatHidden(chat) && {
        title: text('CHATS.NOTIFICATIONS'),
        icon: 'settings',
        onPress: () => dialogs.show('ChatNotificationSettingsDialog', placeOfChat(chat)),
      },
      hide,
      !chat.error && { title: text('CHATS.DETAILS'), icon: 'info-circle', onPress: () => void openDetails(chat) },
      isOfEntry && 'line',
      isOfEntry && remove,
    ]
  }
  const openDetails = (chat: Chat) => carryOut(service.openChatDetailsDialog(chat))
  // Serves both the resting finger and the dots button. The items are passed as a function, so
  // that the menu itself asks for them rather than getting those of an earlier moment.
  const makeMenu = () => dialogs.createDialog(MenuDialog, { items })
  const rests = directive(restingPress(scope, () => carryOut(makeMenu().open())))

  function press(event: MouseEvent): void {
    if (events.didUserIntentToOpenContentInANewTab(event) || event.defaultPrevented) return
    const chat = peek(chat$)
    onChatClicked({ chat, event })
    // Checked a second time because onChatClicked may just have prevented the default to keep the
    // page closed. A chat with an error stops here as well: getChatState throws when there is
    // neither list nor workspace.
    if (event.defaultPrevented || chat.error) return
    // Without this the browser would load the href itself on top of the navigation within the app.
    event.preventDefault()
    void urls.goToState(service.getChatState(chat))
  }

  /** Without a connection, or while others are downloaded first. */
  function isDownloadWaiting({ listId, workspaceId }: Chat): boolean {
    const status = synchronization?.syncStatus$.getValue()
    // A chat with a listId waits only for items of that list, not for others of its workspace:
    // with listId 7, a queued item of list 8 does not count. Only a chat without a listId is
    // matched by workspace.
    const isInQueue = status?.todo.some(item => (listId ? item.listId === listId : item.workspaceId === workspaceId))
    return isInQueue || !isOnline$.getValue()
  }
  function getSubtitle(chat: Chat): string {
    if (chat.error) return describeError(chat.error)
    const { lastActivity } = chat
    // The download matters only where no last activity is known; with one, the second argument is
    // false and neither the queue nor the connection is looked at.
    const said = service.getLastChatMessage(chat, !lastActivity && isDownloadWaiting(chat))
    // A name goes in front of comments only, and not in private chats. Other kinds of activity
    // keep the text from getLastChatMessage as it is.
    const isByOther = lastActivity?.userId && !isPrivateChat(chat) && lastActivity.type === activityTypes.TYPE.COMMENT
    return isByOther ? writeWithName(service.getUserStringForActivity(lastActivity), said) : said
  }

  return () => {
    const chat = chat$.getValue()
    // With a total of 3 and nonMuted 0 the title is strong but no count appears. With a total of 0
    // and a mark by hand the count shows 1, since there is no number to give.
    const { total, nonMuted } = count$.getValue()
    const isUnread = total > 0 || service.isChatMarkedAsUnread(chat)
    const live = live$.getValue()
    const { pin, mute, read, hide, remove } = mainItems()
    const title = chat.error ? text('CHATS.NOT_LOADED') : service.getChatTitle(chat)
    // For the chat of an entry the swipe offers removal where others have hiding; hiding stays in
    // the menu.
    return (
      <SwipeMenu left={swipeActions([read, pin])} right={swipeActions([mute, chat.listEntryUuid ? remove : hide])}>
        <div class="tavrik-chat-list__row" ref={rests}>
          <a
            class="tavrik-chat-list__chat"
            href={chat.error ? undefined : urls.getHref(service.getChatState(chat), { inherit: false })}
            aria-current={isSelected$.getValue() ? 'page' : undefined}
            onClick={press}
            draggable={false}
          >
            <ChatResourceIcon chat$={chat$} isLarge />
            <span class="tavrik-chat-list__main">
              <span class="tavrik-chat-list__line">
                <span class={classes('tavrik-chat-list__title ui-truncate', isUnread && 'ui-strong')} dir="auto">
                  {markText(title, [highlight$.getValue()?.trim() ?? ''])}
                </span>
                {chat.pinned_at && <Icon name="pin" />}
                {service.isChatMuted(chat) && <Icon name="bell-off" />}
                <time class="ui-meta ui-push">{service.formatTimestamp(service.getChatTimestamp(chat))}</time>
              </span>
              <span class="tavrik-chat-list__line ui-muted">
                <span class="ui-truncate" dir="auto">
                  {live ? <span class="ui-link">{live}</span> : getSubtitle(chat)}
                </span>
                {hasMeeting$.getValue() && <Icon name="video" />}
                {(nonMuted > 0 || (isUnread && total === 0)) && (
                  <span class="ui-push">
                    <Count value={nonMuted || 1} isNew />
                  </span>
                )}
              </span>
            </span>
          </a>
          {/* On phones a finger that rests opens it, and a swipe uncovers what is needed most. */}
          {!tavrikIsOnMobilePhone && (
            <DialogToggle opens={makeMenu}>
              <Button class="tavrik-chat-list__menu" kind="quiet" size="s" icon="dots" label={text('CHATS.MORE')} />
            </DialogToggle>
          )}
        </div>
      </SwipeMenu>
    )
  }
})

export const ChatRows = component<ChatRowsProps>('tavrikChatRows', (props, scope) => {
  const { chats$, highlight$, selected$, onChatClicked } = props
  // Followed once here and shared by the rows, which use it to put names to live actions.
  const users$ = followCollaborators(scope)
  return () => (
    <div class="tavrik-chat-list__rows">
      <TavRepeat each$={chats$} by="uuid">
        {chat$ => (
          <ChatRow
            chat$={chat$}
            users$={users$}
            highlight$={highlight$}
            selected$={selected$}
            onChatClicked={onChatClicked}
          />
        )}
      </TavRepeat>
    </div>
  )
})
