/** `tavrikDockedChats`: the windows of chats at the lower edge, and the panel with all chats beside them. */
import './docked-chats.css'
import { CurrentUserAvatar } from '#client/account'
import {
  component,
  directive,
  loadSanitizer,
  type Observable,
  ObservableValue,
  observeSize,
  peek,
  type Scope,
  TavRepeat,
  text,
} from '#client/core'
import { describeError, makeRoomForChats } from '#client/shell'
import {
  Button,
  Count,
  classes,
  DialogToggle,
  type Drag,
  dragging,
  Empty,
  holdTypingForNextField,
  Icon,
  isFocusFree,
  keptFromToasts,
  Loaded,
  load,
  returnFocus,
  whenComposed,
} from '#client/ui'
import { isWorkspaceChat } from '#shared/lists/resource-types'
import { MeetingButton } from '../meetings/meeting-button'
import { type Chat, getLevelsOfChat, getShownFilterOfChat } from './chat'
import { ChatList } from './chat-list'
import type { ChatViewProps } from './chat-view'
import { boundOffset, layOutWindows } from './dock-layout'
import { panelKey } from './docked-chats-service'
import { openChatDialog } from './open-chat-service'
import { ChatResourceIcon } from './resource-icon'

/** In milliseconds. Most people see only the bars at first: what is in a window comes when the page has time. */
const headStart = 3000
/** With the sanitizer: messages would stand there empty at first else, and then push each other away. */
const loadChatView = async () => (await Promise.all([import('./chat-view'), loadSanitizer()]))[0].ChatView

/** For the title of a window: it has the focus once a fold has taken the pressed button away. */
const keepsFocus = (scope: Scope, isOpen$: Observable<boolean>) =>
  directive((title: HTMLElement) =>
    isOpen$.onChange(() => scope.after(0, () => isFocusFree() && title.focus({ preventScroll: true }))),
  )

const ChatWindow = component<{ chat: ChatViewProps }>('tavrikDockedChatWindow', ({ chat$ }, scope) => {
  const view = load(scope, loadChatView)
  return () => <Loaded of={view}>{ChatView => <ChatView {...chat$.getValue()} />}</Loaded>
})

interface DockedChatProps {
  chat$: Observable<Chat>
  toggle: (uuid: string) => void
}

const DockedChat = component<DockedChatProps>('tavrikDockedChat', ({ chat$, toggle }, scope) => {
  const service = scope.service('ChatService')
  const docked = scope.service('DockedChatsService')
  const meetings = scope.service('TavrikMeetingService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { uuid } = peek(chat$)
  const isOpen$ = scope.ComputedObservableValue(() => docked.isOpen(uuid))
  if (!peek(isOpen$)) docked.leavingCaret.delete(uuid)
  scope.own(() => {
    if (peek(isOpen$) && peek(docked.dockedChats$).some(chat => chat.uuid === uuid)) docked.leavingCaret.add(uuid)
  })
  /** What was opened once keeps its place and its text while it is folded. */
  const wasOpened$ = ObservableValue(false)
  const autofocus$ = ObservableValue(true)
  scope.own(
    isOpen$.stream(isOpen => {
      if (!isOpen) return
      const takesCaret = !docked.leavingCaret.delete(uuid)
      if (peek(wasOpened$)) return
      // Its line to write in has the caret once its code is there.
      if (takesCaret) holdTypingForNextField()
      autofocus$.setValue(takesCaret)
      wasOpened$.setValue(true)
    }),
  )
  const titleKeepsFocus = keepsFocus(scope, isOpen$)
  let line: () => HTMLElement | null = () => null
  const findsLine = directive((window: HTMLElement) => {
    line = () => window.querySelector('.ui-composer [contenteditable]')
    return undefined
  })
  // One that stood open already: whoever chooses it again writes there.
  scope.own(
    docked.onOpen((opened, leavesCaret) => {
      if (opened === uuid && !leavesCaret)
        scope.after(0, () => whenComposed(() => line()?.focus({ preventScroll: true })))
    }),
  )
  const isScrolled$ = ObservableValue(false)
  const part = <Key extends keyof Chat>(key: Key): Observable<Chat[Key]> =>
    scope.ComputedObservableValue(() => chat$.getValue()[key])
  const source = {
    workspace$: part('workspace'),
    list$: part('list'),
    listEntry$: part('listEntry'),
    createdIn$: scope.DistinctObservableValue(() => getLevelsOfChat(chat$.getValue())),
    activitiesFilter$: scope.ComputedObservableValue(() => getShownFilterOfChat(chat$.getValue())),
  }
  const content = {
    ...source,
    scrolled$: isScrolled$,
    markNotificationsAsRead$: isOpen$,
    autofocus$,
  }
  const hasMeeting$ = scope.ComputedObservableValue(() => Boolean(meetings.findMeetingOf(chat$.getValue())))
  const nonMuted$ = scope.ComputedObservableValue(
    () => service.notificationCountsPerChat$.getValue()[uuid]?.nonMuted ?? 0,
  )
  function openPage(): void {
    docked.close(uuid)
    void scope.service('TavrikUrlService').goToState(service.getChatState({ ...peek(chat$) }))
  }
  const search = () => dialogs.createDialog('ChatSearchDialog', { place: { ...peek(chat$) } })
  const folded = directive(keptFromToasts)

  return () => {
    const chat = chat$.getValue()
    const isOpen = isOpen$.getValue()
    const title = chat.error ? text('CHATS.NOT_LOADED') : service.getChatTitle(chat)
    return (
      <section
        ref={isOpen ? undefined : folded}
        class={classes(
          'tavrik-docked-chat',
          isOpen ? 'tavrik-docked-chat--open' : 'tavrik-docked-chat--closed',
          !isOpen && hasMeeting$.getValue() && 'tavrik-docked-chat--meeting',
        )}
        aria-label={title}
      >
        <header class={classes('tavrik-docked-chat__header ui-bar', isScrolled$.getValue() && 'ui-bar--line')}>
          <button
            ref={titleKeepsFocus}
            type="button"
            class="tavrik-docked-chat__title"
            aria-expanded={isOpen}
            onClick={() => toggle(uuid)}
          >
            <ChatResourceIcon chat$={chat$} />
            <span class="ui-bar__title ui-truncate" dir="auto">
              {title}
            </span>
          </button>
          {isOpen && !chat.listEntryUuid && <MeetingButton workspace={chat.workspace} list={chat.list} size="s" />}
          {!isOpen && nonMuted$.getValue() > 0 && <Count value={nonMuted$.getValue()} isNew />}
          {isOpen && !(chat.workspace && isWorkspaceChat(chat.workspace)) && (
            <Button kind="quiet" size="s" icon="link" label={text('CHATS.OPEN_PLACE')} onPress={openPage} />
          )}
          {isOpen && (
            <DialogToggle opens={search}>
              <Button kind="quiet" size="s" icon="search" label={text('CHATS.SEARCH_MESSAGES')} />
            </DialogToggle>
          )}
          {isOpen && (
            <Button kind="quiet" size="s" icon="minus" label={text('CHATS.FOLD')} onPress={() => toggle(uuid)} />
          )}
          <Button kind="quiet" size="s" icon="x" label={text('CHATS.CLOSE')} onPress={() => docked.undock(uuid)} />
        </header>
        {wasOpened$.getValue() && (
          <div class="tavrik-docked-chat__body" hidden={!isOpen} ref={findsLine}>
            {chat.error ? (
              <Empty
                icon="alert-circle"
                title={text('CHATS.NOT_LOADED')}
                text={describeError(chat.error)}
                role="alert"
              />
            ) : (
              <ChatWindow chat={content} />
            )}
          </div>
        )}
      </section>
    )
  }
})

export const DockedChats = component('tavrikDockedChats', (_, scope) => {
  const docked = scope.service('DockedChatsService')
  const service = scope.service('ChatService')
  const events = scope.service('TavrikGlobalEventService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { isRegistered$ } = scope.service('AuthenticationService')
  scope.after(headStart, () =>
    (globalThis.requestIdleCallback ?? setTimeout)(() => void loadChatView().catch(() => {})),
  )
  const width$ = ObservableValue(innerWidth)
  const stored$ = ObservableValue(0)
  const drag$ = ObservableValue<{ start: number; offset: number } | null>(null)
  const isPanelOpen$ = scope.ComputedObservableValue(() => docked.isOpen(panelKey))
  /** Folded and alone it would only repeat the button in the sidebar. */
  const showsPanel$ = scope.ComputedObservableValue(
    () =>
      docked.isChatPanelDocked$.getValue() && (isPanelOpen$.getValue() || docked.dockedChats$.getValue().length > 0),
  )
  let title: HTMLElement | undefined
  const isTitle = directive<HTMLElement>(keepsFocus(scope, isPanelOpen$), element => {
    title = element
    return undefined
  })
  const wasPanelOpened$ = ObservableValue(false)
  scope.own(isPanelOpen$.stream(isOpen => isOpen && wasPanelOpened$.setValue(true)))
  /** The button in the sidebar, where a key has pressed it. */
  let opener: Element | null = null
  scope.own(
    docked.onOpen(key => {
      if (key !== panelKey) return
      const { activeElement } = document
      opener = document.querySelector('.tavrik-chats-button:focus-visible')
      // Whoever goes on by Tab would have to pass the whole page to come here.
      if (activeElement?.matches('.tavrik-chats-button')) scope.after(0, () => title?.focus({ preventScroll: true }))
    }),
  )
  function leavePanel(event: KeyboardEvent & { currentTarget: Element }): void {
    if (!opener || event.defaultPrevented || !events.isEscapeKey(event)) return
    event.preventDefault()
    returnFocus(event.currentTarget, opener)
    docked.close(panelKey)
  }
  const offset$ = scope.ComputedObservableValue(() =>
    boundOffset(drag$.getValue()?.offset ?? stored$.getValue(), width$.getValue(), isPanelOpen$.getValue()),
  )
  const layout$ = scope.ComputedObservableValue(() => {
    const windows = docked.dockedChats$
      .getValue()
      .map(chat => ({ uuid: chat.uuid, isOpen: docked.isOpen(chat.uuid), chat }))
    const panel = showsPanel$.getValue() ? { isOpen: isPanelOpen$.getValue() } : undefined
    return layOutWindows(windows, { width: width$.getValue(), offset: offset$.getValue(), panel })
  })
  const visible$ = scope.ComputedObservableValue(() => layout$.getValue().visible.map(({ chat }) => chat))
  const isVisible = (uuid: string) => peek(visible$).some(chat => chat.uuid === uuid)

  /** A window that finds no room is moved to the end, which is laid out first. Then the panel gives way, then the row. */
  function makeVisible(uuid: string): void {
    if (isVisible(uuid)) return
    docked.leavingCaret.delete(uuid)
    docked.open(uuid, { moveToLastPosition: true })
    if (isVisible(uuid)) return
    docked.close(panelKey)
    const chat = findDocked(uuid)
    if (isVisible(uuid) || !chat) return
    docked.close(uuid)
    const { workspaceId, listId, listEntryUuid } = chat
    void openChatDialog(dialogs, { workspaceId, listId, listEntryUUID: listEntryUuid })
  }
  const findDocked = (uuid: string) => peek(docked.dockedChats$).find(chat => chat.uuid === uuid)
  // A new chat is among the others a moment later.
  let opened: string | undefined
  function follow(): void {
    if (!opened || !findDocked(opened)) return
    const uuid = opened
    opened = undefined
    makeVisible(uuid)
  }
  scope.own(docked.dockedChats$.onChange(follow))
  scope.own(
    docked.onOpen(uuid => {
      opened = uuid
      follow()
    }),
  )
  // The end of a drag on a header is no press on it.
  const unlessDragged = (action: () => void) => {
    if (!events.didCursorMoveDuringLastClick()) action()
  }
  const toggle = (uuid: string) => unlessDragged(() => (peek(isOpenOf(uuid)) ? docked.close(uuid) : docked.open(uuid)))
  const isOpenOf = (uuid: string) => ({ getValue: () => docked.isOpen(uuid) }) as Observable<boolean>
  const togglePanel = () => unlessDragged(() => (peek(isPanelOpen$) ? docked.close(panelKey) : docked.openChatPanel()))

  const drags = dragging(scope, {
    draggable: pressed =>
      pressed.closest('.ui-button') ? null : pressed.closest<HTMLElement>('.tavrik-docked-chat__header'),
    start({ start }: Drag) {
      const before = peek(offset$)
      return {
        onMove: ({ x }) => drag$.setValue({ start: start.x, offset: before - (x - start.x) }),
        onDrop() {
          stored$.setValue(peek(offset$))
          drag$.setValue(null)
        },
        onCancel: () => drag$.setValue(null),
      }
    },
  })
  const row = directive<HTMLElement>(drags, observeSize({ width$ }))
  const hasWindows$ = scope.ComputedObservableValue(() => docked.dockedChats$.getValue().length > 0)
  const makeRoom = makeRoomForChats(scope)
  scope.own(hasWindows$.stream(has => has && makeRoom(true)))
  // Before, nobody knows whether there are any.
  void service.initialLoad.then(() => {
    if (!scope.isEnded) scope.own(hasWindows$.stream(makeRoom))
  })

  const folded = directive(keptFromToasts)
  const drawPanel = () => {
    const isOpen = isPanelOpen$.getValue()
    const news = service.numberOfChatsForSelectedOrganizationWithNotifications$.getValue()
    return (
      <section
        ref={isOpen ? undefined : folded}
        class={classes('tavrik-docked-chat', isOpen ? 'tavrik-docked-chat--open' : 'tavrik-docked-chat--closed')}
        aria-label={text('CHATS')}
        onKeyDown={leavePanel}
      >
        <header class="tavrik-docked-chat__header ui-bar">
          <button
            ref={isTitle}
            type="button"
            class="tavrik-docked-chat__title"
            aria-expanded={isOpen}
            onClick={togglePanel}
          >
            {isOpen ? <CurrentUserAvatar /> : <Icon name="message-circle" />}
            <span class="ui-bar__title ui-truncate">{text('CHATS')}</span>
          </button>
          {!isOpen && news > 0 && <Count value={news} isNew />}
          {isOpen && (
            <DialogToggle opens={() => dialogs.createDialog('StartNewChatDialog')}>
              <Button kind="quiet" size="s" icon="pencil-plus" label={text('NEW_CHAT')} />
            </DialogToggle>
          )}
          {isOpen && <Button kind="quiet" size="s" icon="minus" label={text('CHATS.FOLD')} onPress={togglePanel} />}
          <Button kind="quiet" size="s" icon="x" label={text('CHATS.CLOSE')} onPress={docked.undockChatPanel} />
        </header>
        {wasPanelOpened$.getValue() && (
          <div class="tavrik-docked-chat__body" hidden={!isOpen}>
            <ChatList
              chats$={service.chatsForSelectedOrganization$}
              onChatClicked={({ chat, event }) => {
                event.preventDefault()
                docked.open(chat.uuid)
              }}
            />
          </div>
        )}
      </section>
    )
  }

  return () =>
    isRegistered$.getValue() && (
      <div
        class={classes('tavrik-docked-chats', drag$.getValue() && 'tavrik-docked-chats--drag-in-progress')}
        ref={row}
      >
        <div class="tavrik-docked-chats__row" style={{ marginInlineEnd: `${offset$.getValue()}px` }}>
          {layout$.getValue().hidden.length > 0 && (
            <section class="tavrik-docked-chat tavrik-docked-chat--more">
              <header class="tavrik-docked-chat__header ui-bar">
                <button
                  type="button"
                  class="tavrik-docked-chat__title"
                  onClick={() => unlessDragged(docked.openChatPanel)}
                >
                  <span class="ui-bar__title">{`+ ${layout$.getValue().hidden.length}`}</span>
                </button>
              </header>
            </section>
          )}
          <TavRepeat each$={visible$} by="uuid">
            {chat$ => <DockedChat chat$={chat$} toggle={toggle} />}
          </TavRepeat>
          {showsPanel$.getValue() && drawPanel()}
        </div>
      </div>
    )
})
