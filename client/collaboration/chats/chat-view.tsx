/**
 * `tavrikChat`: one chat on screen, with its messages and the line to write in. Every place that shows a chat holds one:
 * the page of a chat, docked windows and dialogs.
 */
import './chat.css'
import { isEqual } from 'es-toolkit'
import {
  component,
  directive,
  type Observable,
  ObservableValue,
  observeSize,
  peek,
  TavRepeat,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import { Button, classes, followCollaborators, Loaded, multiSelectDialog } from '#client/ui'
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { isListTaskListOfChat, isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { getPrivateChatUsers } from '#shared/places/tree'
import { shorten } from '#shared/text/shorten'
import { createUUID } from '#shared/utils/random'
import { ChatCommentInput, followAnswered } from '../composer'
import { type Chat, type ChatPlace, getChatLiveActionKey } from './chat'
import type { ChatContext } from './chat-context'
import { ChatMessage } from './chat-row'
import { makeChatScroll } from './chat-scroll'
import { commentAccessor } from './comment-accessor'
import { describeDay } from './day-title'
import { arrangeRows, type ChatRow, type DayRow, type MessageRow } from './message-rules'
import { openMessages, placeOf } from './messages'
import { swipeToReply } from './swipe-to-reply'

export interface ChatViewProps {
  list$?: Observable<List | null | undefined>
  listEntry$?: Observable<ListEntry | null | undefined>
  workspace$?: Observable<Workspace | null | undefined>
  /** The levels whose messages are shown; all without it. */
  createdIn$?: Observable<readonly number[] | null | undefined>
  activitiesFilter$?: Observable<number | null | undefined>
  /** False while the chat is out of sight. */
  markNotificationsAsRead$?: Observable<boolean | undefined>
  /** Is set to whether the chat is scrolled away from its oldest message. */
  scrolled$?: ObservableValue<boolean>
  isPrimaryScroller?: boolean
  autofocus?: boolean
}

const nothing$ = ObservableValue<null>(null)
const highlightMs = 2000
/** Where each chat was left, by its key; as long as the page lives. */
const scrollPositions = new Map<string, number>()
/** In pixels: from there on a button leads back to the newest message. */
const farFromNewest = -100
const narrowWidth = 480

export const ChatView = component<ChatViewProps>('tavrikChat', (props, scope) => {
  const source = {
    list$: peek(props.list$) === undefined ? nothing$ : props.list$,
    listEntry$: peek(props.listEntry$) === undefined ? nothing$ : props.listEntry$,
    workspace$: peek(props.workspace$) === undefined ? nothing$ : props.workspace$,
    createdIn$: props.createdIn$,
    activitiesFilter$: props.activitiesFilter$,
  }
  const store = scope.service('TavrikStore')
  const ChatService = scope.service('ChatService')
  const { highlight$, hasHighlightFor, takeHighlightedActivityUUID } = scope.service('OpenChatService')
  const place = placeOf(source)
  const identifiers = { ...place, listEntryUUID: place.listEntryUuid }
  const { getCurrentUserId, getTimezone } = scope.service('AuthenticationService')
  const currentUserId = getCurrentUserId()
  const state = scope.service('ChatInputLogic')(source)
  const messages = openMessages(scope, source)
  const scroll = makeChatScroll(scope, {
    hasNewer$: messages.hasNewer$,
    onNearOldest: () => peek(messages.more$).at !== 'failed' && void messages.loadOlder(),
    onNearNewest: () => peek(messages.more$).at !== 'failed' && void messages.loadNewer(),
  })
  scope.own(messages.records$.onChange(scroll.noteSeen))
  scope.own(followAnswered(messages.records$, state))
  scope.own(scope.service('AutoSynchronizationLogic')({ list: peek(source.list$), workspace: peek(source.workspace$) }))

  // Nobody has to wait for what was said before: Enter sends also what is typed while it loads.
  state.disabled$.setValue(false)

  // Rows that stay the same keep their identity: a new message renders itself and its neighbour.
  let known = new Map<string, ChatRow>()
  const rows$ = scope.ComputedObservableValue((): readonly ChatRow[] => {
    const workspace = source.workspace$.getValue()
    const isPrivate = Boolean(workspace && isWorkspacePrivateChat(workspace))
    const view = { place, isPrivate, currentUserId, timezone: getTimezone() }
    const rows = arrangeRows(messages.records$.getValue(), view).map(row => {
      const held = known.get(row.key)
      return held && isSameRow(held, row) ? held : row
    })
    known = new Map(rows.map(row => [row.key, row]))
    return rows
  })

  /** Other chats say so in a message. Of a private one only what the two have said is told. */
  function findStarter(): string | undefined {
    const workspace = source.workspace$.getValue()
    if (place.listId || !workspace || !isWorkspacePrivateChat(workspace)) return undefined
    return getPrivateChatUsers(workspace).find(({ id }) => id === workspace.created_by)?.fullname
  }

  // Reading

  const chatOf = (): Chat | undefined => ChatService.findChat(place)
  function markAsRead(): void {
    if (peek(props.markNotificationsAsRead$) === false || !document.hasFocus()) return
    const chat = chatOf()
    if (chat && ChatService.canChatBeMarkedAsRead(chat)) void ChatService.markChatAsRead(chat).catch(() => {})
  }
  scope.own(ObservableValue.when(messages.state$, ({ at }) => at === 'loaded', markAsRead))
  scope.listen(window, 'focus', markAsRead)
  scope.own(props.markNotificationsAsRead$.onChange(markAsRead))
  scope.own(
    scope
      .service('NotificationService')
      .onChange(() => chatOf() && ChatService.getNewNotificationsCountForChat(chatOf() as Chat) && markAsRead()),
  )
  messages.onAdded(markAsRead)

  // Finding and showing a message

  let endHighlight = () => {}
  function highlight(row: HTMLElement): void {
    endHighlight()
    row.classList.add('tavrik-chat-row--highlighted')
    const stop = scope.after(highlightMs, () => endHighlight())
    endHighlight = () => {
      stop()
      row.classList.remove('tavrik-chat-row--highlighted')
    }
  }
  const rendered = () => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)))
  async function show(uuid: string): Promise<void> {
    const known = scroll.findRow(uuid)
    if (known) {
      scroll.showRow(known, true)
      highlight(known)
      return
    }
    await messages.reload(uuid)
    await rendered()
    const row = scroll.findRow(uuid)
    if (!row) throw new Error('Row not found')
    scroll.showRow(row, false)
    highlight(row)
  }
  scope.own(
    ObservableValue.when(
      messages.state$,
      ({ at }) => at === 'loaded',
      () => {
        const key = state.getUniqueKey('scroll-top')
        scope.after(0, () => {
          const position = scrollPositions.get(key)
          if (position && !hasHighlightFor(identifiers)) scroll.scrollTo(position)
        })
        scope.own(
          highlight$.stream(() => {
            const uuid = takeHighlightedActivityUUID(identifiers)
            if (uuid)
              void rendered()
                .then(() => show(uuid))
                .catch(error => console.warn('The message can’t be shown', error))
          }),
        )
        scope.own(() => scrollPositions.set(key, peek(scroll.scrollTop$)))
      },
    ),
  )

  // People tap the status bar of a phone to get up.
  scope.listen(window, 'statusTap', scroll.scrollUp)

  const hasNews$ = ObservableValue(false)
  const isDownOffered$ = scope.ComputedObservableValue(
    () => scroll.scrollTop$.getValue() < farFromNewest || messages.hasNewer$.getValue(),
  )
  /** An answer, a file or a recording: sending it leads down by itself. */
  const isInPreparation = () =>
    Boolean(state.replyTo$.getValue() || state.audioRecorder$.getValue()) || state.enrichments$.getValue().length > 0
  scope.own(isDownOffered$.onChange(isOffered => !isOffered && hasNews$.setValue(false)))
  messages.onAdded(added => {
    if (peek(isDownOffered$) && added.some(({ userId }) => userId !== currentUserId)) hasNews$.setValue(true)
  })
  async function scrollDown(animate = true): Promise<void> {
    if (peek(messages.hasNewer$)) {
      await messages.reload().catch(() => {})
      await rendered()
      scroll.scrollDown(false)
    } else scroll.scrollDown(animate)
  }
  // Whoever writes wants to see it below what was said last.
  const goToOwn = () => scope.after(0, () => void scrollDown(false))
  messages.onAdded(added => {
    if (added.some(({ userId, id }) => userId === currentUserId && id === undefined)) goToOwn()
  })
  scope.own(state.onCommentCreated(() => peek(messages.hasNewer$) && goToOwn()))

  if (peek(props.isPrimaryScroller$)) {
    const { primaryScrollTop$ } = scope.service('PrimaryScrollerService')
    scope.own(scroll.distanceFromTop$.stream(distance => primaryScrollTop$.setValue(distance)))
  }
  scope.own(scroll.distanceFromTop$.stream(distance => props.scrolled$.setValue(distance > 0)))

  // What is done with messages

  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const mayWriteIn = ({ listId, workspaceId }: ChatPlace): boolean =>
    hasPermissionsInResource(
      listId
        ? { listId, permissions: ['createListActivities'] }
        : { workspaceId, permissions: ['createWorkspaceActivities'] },
    )
  async function forward(activity: Activity): Promise<void> {
    const options = peek(ChatService.chats$).filter(chat => !chat.error && mayWriteIn(chat))
    const chats = await multiSelectDialog(scope.service('TavrikUiDialogService'), {
      title: text('CHATS.FORWARD_TO'),
      options: options.map(chat => ({ uuid: chat.uuid, name: ChatService.getChatTitle(chat), chat })),
      key: 'uuid',
      displayKey: 'name',
    })
      .open()
      .catch(() => [])
    const { uuid: source, listId, workspaceId } = activity
    const sourceActivityIdentifiers = listId ? { uuid: source, listId } : { uuid: source, workspaceId: workspaceId }
    for (const { chat } of chats) {
      const uuid = createUUID()
      const target =
        chat.listId && chat.listEntryUuid
          ? store.entryActivity({ uuid, listId: chat.listId, listEntryUuid: chat.listEntryUuid })
          : commentAccessor(store, { uuid, listId: chat.listId, workspaceId: chat.workspaceId })
      void store.dispatch(target.copyFrom({ sourceActivityIdentifiers }))
    }
    if (chats.length) scope.service('ToastService').success(text('CHATS.FORWARDED', { count: chats.length }))
  }

  async function saveRecording({ enrichments, userDisplayname = '', created_at = '' }: Activity): Promise<void> {
    const files = scope.service('TavrikFileService')
    const file = enrichments?.find(each => files.canBePlayedAsAudio(each.file as never))?.file
    if (!file?.id) return
    const filename = `${text('VOICE_MESSAGE')}_${userDisplayname}_${created_at.slice(0, 10)}.mp3`
    const { encodeAsMp3 } = await import('./mp3')
    const saving = files.downloadFileAsBlob(file as never).then(encodeAsMp3)
    const blob = await scope
      .service('ToastService')
      .createSpinner(saving, { title: text('CHATS.PREPARING_RECORDING') })
      .catch(() => undefined)
    if (blob) await files.downloadBlob({ blob, filename })
    else scope.service('ToastService').error(text('CHATS.CANT_PLAY'), { message: text('CHATS.CANT_PLAY_TEXT') })
  }

  const listOf = (activity: Activity): List | undefined =>
    scope.service('WorkspacesAndListsLiveCache').allListsById$.getValue()[activity.listId ?? 0]
  /** An entry, or in the chat of a folder also the chat of a list. */
  async function openPlaceOf(activity: Activity): Promise<void> {
    const list = listOf(activity)
    if (!list) throw new TavrikError('NOT_FOUND')
    if (!activity.listEntryUUID) {
      await scope.service('OpenChatService').openChat({ list })
      return
    }
    const listEntry = await store.entry({ listId: list.id, uuid: activity.listEntryUUID }).load()
    if (!listEntry) throw new TavrikError('NOT_FOUND')
    await scope.service('EntryService').openEntryModal({ list, listEntry, reloadListEntry: false })
  }

  const taskList$ = scope.ComputedObservableValue((): List | null => {
    const list = source.list$.getValue()
    const workspace = source.workspace$.getValue()
    return list ?? workspace?.lists?.find(each => isListTaskListOfChat({ list: each, workspace })) ?? null
  })
  const context: ChatContext = {
    place,
    state,
    messages,
    currentUserId,
    show: uuid => show(uuid).catch(() => {}),
    forward,
    saveRecording,
    openPlaceOf: activity => {
      const title = activity.listEntryUUID ? text('LIST.ENTRY_NOT_OPENED') : undefined
      openPlaceOf(activity).catch(error => ChatService.tellFailure(error, title))
    },
    getPrefix: activity =>
      activity.listEntryUUID
        ? `#${shorten(activity.listEntryDisplayString || text('LIST_ENTRIES.UNTITLED_ENTRY'), 40)}`
        : shorten(activity.listName ?? '', 50),
    convertCommentToTaskLogic: scope
      .service('appConfig')
      .getInContext('tavrikChatContent.convertCommentToTaskLogic', { list$: taskList$ }),
  }

  // Who is typing

  const users$ = followCollaborators(scope)
  const key = getChatLiveActionKey(place) ?? ''
  const typing$ = scope.ComputedObservableValue(() =>
    ChatService.getLiveActionStringForChat({
      action: ChatService.liveActionsPerChat$.getValue()[key]?.[0],
      workspace: source.workspace$.getValue(),
      users: users$.getValue(),
    }),
  )

  const width$ = ObservableValue(0)
  const measures = directive(observeSize({ width$ }))
  const isNarrow$ = scope.ComputedObservableValue(() => width$.getValue() > 0 && width$.getValue() < narrowWidth)
  const scrolls = directive<HTMLElement>(scroll.follow, ...(tavrikIsOnMobile ? [swipeToReply(scope, reply)] : []))
  function reply(uuid: string): void {
    const message = peek(messages.records$).find(each => each.uuid === uuid)
    if (message && !message.deprecated_at) state.replyTo$.setValue(message)
  }

  const drawRow = (row$: Observable<ChatRow>) =>
    peek(row$).kind === 'day' ? (
      <h3 class="ui-chat__day">{describeDay((row$.getValue() as DayRow).day, getTimezone())}</h3>
    ) : (
      <ChatMessage row$={row$ as Observable<MessageRow>} context={context} />
    )
  const drawMore = (end: 'older' | 'newer') => {
    const more = messages.more$.getValue()
    const isThere = end === 'older' ? messages.hasOlder$.getValue() : messages.hasNewer$.getValue()
    if (!isThere) return null
    const load = end === 'older' ? messages.loadOlder : messages.loadNewer
    return (
      <div class="tavrik-chat__more">
        <Button kind="quiet" size="s" isBusy={more.at === 'loading' && more.end === end} onPress={() => void load()}>
          {text(more.at === 'failed' ? 'BUTTONS.TRY_AGAIN' : end === 'older' ? 'CHATS.OLDER' : 'CHATS.NEWER')}
        </Button>
      </div>
    )
  }
  const drawBeginning = () => {
    if (messages.hasOlder$.getValue()) return null
    const user = findStarter()
    return (
      <>
        {user && <p class="tavrik-chat__created">{text('USER_CREATED_CHAT', { user })}</p>}
        {rows$.getValue().length === 0 && <p class="tavrik-chat__created">{text('CHATS.FIRST_MESSAGE')}</p>}
      </>
    )
  }
  const canWrite$ = scope.ComputedObservableValue(() => mayWriteIn(place))

  return () => (
    <section class={classes('tavrik-chat', isNarrow$.getValue() && 'tavrik-chat--narrow')} ref={measures}>
      <div class="tavrik-chat__messages" ref={scrolls} tabIndex={-1}>
        <div class="ui-chat" role="log" aria-live="polite">
          <Loaded of={messages}>
            {() => (
              <>
                {drawMore('older')}
                {drawBeginning()}
                <TavRepeat each$={rows$} by="key">
                  {drawRow}
                </TavRepeat>
                {drawMore('newer')}
              </>
            )}
          </Loaded>
        </div>
      </div>
      <div class="tavrik-chat__foot">
        {isDownOffered$.getValue() && !isInPreparation() && (
          <div class="tavrik-chat__down">
            <Button kind="quiet" icon="arrow-down" label={text('CHATS.TO_NEWEST')} onPress={() => void scrollDown()}>
              {hasNews$.getValue() && text('CHATS.NEW_MESSAGES')}
            </Button>
          </div>
        )}
        <div class="tavrik-chat__typing" role="status">
          {typing$.getValue() && (
            <>
              <span class="ui-typing" aria-hidden="true" />
              <span class="ui-truncate">{typing$.getValue()}</span>
            </>
          )}
        </div>
        {canWrite$.getValue() ? (
          <ChatCommentInput chatInputLogic={state} autofocus={props.autofocus$.getValue()} />
        ) : (
          <p class="ui-muted">{text('CHATS.ONLY_READ')}</p>
        )}
      </div>
    </section>
  )

  function isSameRow(one: ChatRow, other: ChatRow): boolean {
    if (one.kind === 'day' || other.kind === 'day') return one.kind === other.kind
    const { activity, ...flags } = one
    const { activity: changed, ...others } = other
    return activity === changed && isEqual(flags, others)
  }
})
