/**
 * `DockedChatsService`: which chats stand as windows at the edge of the page, which of them are open, and whether the
 * panel with all chats stands beside them. What is docked is there again after a reload.
 */
import { type Needs, type Observable, ObservableValue, peek, Scope, type Stop, tavrikIsOnMobile } from '#client/core'
import type { Chat, ChatPlace } from './chat'

/** Names the panel among the windows. */
export const panelKey = 'chats'

export interface DockedChatsService {
  /** Never on phones and tablets. */
  isSupported(): boolean
  dockedChats$: Observable<readonly Chat[]>
  open(uuid: string, options?: { moveToLastPosition?: boolean; leavesCaret?: boolean }): void
  /** Whoever shows the windows makes room for the one that was opened, and brings the caret there. Also for the panel. */
  onOpen(listener: (key: string, leavesCaret: boolean) => void): Stop
  close(key: string): void
  dock(uuid: string): void
  undock(uuid: string): void
  isOpen(key: string): boolean
  /**
   * The windows that leave the caret where it is when they appear: those that found no room before, and those that show
   * what a passage is about in which somebody writes.
   */
  leavingCaret: Set<string>
  toggleOpen(key: string): void
  openChatForResource(place: ChatPlace, options?: { leavesCaret?: boolean }): Promise<void>
  undockChatForResource(place: ChatPlace): void
  isChatForResourceDocked(place: ChatPlace): boolean
  /** False also where a screen shows all chats itself. */
  isChatPanelDocked$: Observable<boolean>
  /** The screen shows all chats itself, until the returned end. */
  replaceChatPanel(): Stop
  openChatPanel(): void
  dockChatPanel(): void
  undockChatPanel(): void
}

declare module '#client/core' {
  interface Services {
    DockedChatsService: DockedChatsService
  }
}

export function makeDockedChatsService({
  ChatService,
  appConfig,
}: Needs<'ChatService' | 'appConfig'>): DockedChatsService {
  const scope = new Scope('DockedChatsService')
  const uuids$ = scope.PersistedObservableValue<readonly string[]>({ key: 'tavrik-docked-chat-uuids', value: [] })
  const isPanelDocked$ = scope.PersistedObservableValue({ key: 'tavrik-chat-panel:docked', value: true })
  const replacements$ = ObservableValue(0)
  const openStates$ = ObservableValue<Readonly<Record<string, boolean>>>({ [panelKey]: false })
  const setOpen = (key: string, isOpen: boolean) => openStates$.setValue({ ...peek(openStates$), [key]: isOpen })
  const isOpen = (key: string) => openStates$.getValue()[key] ?? false

  const dockedChats$ = scope.ComputedObservableValue((): readonly Chat[] => {
    const chats = new Map(ChatService.chats$.getValue().map(chat => [chat.uuid, chat]))
    return uuids$.getValue().flatMap(uuid => chats.get(uuid) ?? [])
  })
  // What is gone for good is forgotten; what could not be loaded is not.
  void ChatService.initialLoad.then(() => {
    const known = new Set(peek(ChatService.chats$).map(({ uuid }) => uuid))
    uuids$.setValue(peek(uuids$).filter(uuid => known.has(uuid)))
  })

  const dock = (uuid: string) => {
    if (!peek(uuids$).includes(uuid)) uuids$.setValue([...peek(uuids$), uuid])
  }
  const undock = (uuid: string) => uuids$.setValue(peek(uuids$).filter(each => each !== uuid))
  const listeners = new Set<(key: string, leavesCaret: boolean) => void>()
  function open(uuid: string, { moveToLastPosition = false, leavesCaret = false } = {}): void {
    if (moveToLastPosition) undock(uuid)
    dock(uuid)
    setOpen(uuid, true)
    // At the end there is room, or nowhere.
    if (!moveToLastPosition) for (const listener of listeners) listener(uuid, leavesCaret)
  }

  const leavingCaret = new Set<string>()

  return {
    isSupported: () => appConfig.get('supportsDockedChats') && !tavrikIsOnMobile,
    dockedChats$,
    open,
    onOpen(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    close: key => setOpen(key, false),
    dock,
    undock,
    isOpen,
    leavingCaret,
    toggleOpen: key => setOpen(key, !peek(openStates$)[key]),
    async openChatForResource(place, { leavesCaret = false } = {}) {
      const { uuid } = await ChatService.ensureChat(place)
      if (leavesCaret && !(isOpen(uuid) && peek(uuids$).includes(uuid))) leavingCaret.add(uuid)
      open(uuid, { leavesCaret })
    },
    undockChatForResource(place) {
      const chat = ChatService.findChat(place)
      if (chat) undock(chat.uuid)
    },
    isChatForResourceDocked(place) {
      const chat = ChatService.findChat(place)
      return chat !== undefined && uuids$.getValue().includes(chat.uuid)
    },
    isChatPanelDocked$: scope.ComputedObservableValue(() => isPanelDocked$.getValue() && !replacements$.getValue()),
    replaceChatPanel() {
      replacements$.setValue(peek(replacements$) + 1)
      return () => replacements$.setValue(peek(replacements$) - 1)
    },
    openChatPanel() {
      isPanelDocked$.setValue(true)
      setOpen(panelKey, true)
      for (const listener of listeners) listener(panelKey, false)
    },
    dockChatPanel: () => isPanelDocked$.setValue(true),
    undockChatPanel: () => isPanelDocked$.setValue(false),
  }
}
