/**
 * `OpenChatService`: the one way in which screens open a chat: as a docked window where there is room for such, else in
 * a dialog or on the page of its place. It also carries a message that is to be highlighted to the chat that opens next.
 */
import { ignoreCancel, type Needs, type Observable, ObservableValue, peek } from '#client/core'
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import type { User } from '#contract/users'

interface ChatIdentifiers {
  workspaceId?: number | null | undefined
  listId?: number | null | undefined
  listEntryUUID?: string | null | undefined
}
interface QueuedHighlight extends ChatIdentifiers {
  activityUUID: string
}

export interface OpenChatService {
  highlight$: Observable<object | null>
  queueActivityToBeHighlighted(highlight: QueuedHighlight): void
  /** The message that is meant for this chat, once. */
  takeHighlightedActivityUUID(chat: ChatIdentifiers): string | null
  hasHighlightFor(chat: ChatIdentifiers): boolean
  openChatOverlay(chat: ChatIdentifiers): Promise<unknown>
  /** `leavesCaret`: beside a text in which somebody writes. */
  openChatOverlayAndHighlightActivity(highlight: QueuedHighlight, options?: { leavesCaret?: boolean }): Promise<unknown>
  openChat(place: { workspace?: Workspace | null; list?: List | null; listEntry?: ListEntry | null }): Promise<unknown>
  onActivitySearchResultClicked(activity: Activity): Promise<unknown>
  showChats(): Promise<unknown>
  openChatForWorkspace(workspace: Pick<Workspace, 'id' | 'shortId'>): Promise<unknown>
  openChatForListEntry(entry: ListEntry): Promise<unknown>
  ensureAndOpenPrivateChat(user: Pick<User, 'id'>): Promise<unknown>
}

declare module '#client/core' {
  interface Services {
    OpenChatService: OpenChatService
  }
}

/** An entry's message is for the chat of that entry only, and not for that of its list. */
const isFor = (highlight: QueuedHighlight, { workspaceId, listId, listEntryUUID }: ChatIdentifiers): boolean => {
  if (highlight.listEntryUUID || listEntryUUID)
    return highlight.listEntryUUID === listEntryUUID && highlight.listId === listId
  return highlight.listId || listId ? highlight.listId === listId : highlight.workspaceId === workspaceId
}

/** Whoever closes a chat has read it. */
const open = (dialog: { open(): Promise<unknown> }) => dialog.open().catch(ignoreCancel)

/** Where no window can stand beside the page. */
export function openChatDialog(
  dialogs: Needs<'TavrikUiDialogService'>['TavrikUiDialogService'],
  { workspaceId, listId, listEntryUUID }: ChatIdentifiers,
): Promise<unknown> {
  if (listId && listEntryUUID) return open(dialogs.createDialog('ListEntryChatDialog', { listId, listEntryUUID }))
  if (listId) return open(dialogs.createDialog('ListChatDialog', { listId }))
  return workspaceId ? open(dialogs.createDialog('WorkspaceChatDialog', { workspaceId })) : Promise.resolve()
}

export const openChatNeeds = ['ChatService', 'DockedChatsService', 'TavrikUrlService', 'TavrikUiDialogService'] as const

export function makeOpenChatService({
  ChatService,
  DockedChatsService,
  TavrikUrlService,
  TavrikUiDialogService: dialogs,
}: Needs<(typeof openChatNeeds)[number]>): OpenChatService {
  const queued$ = ObservableValue<QueuedHighlight | null>(null)
  const canDock = () => DockedChatsService.isSupported()
  const dock = ({ workspaceId, listId, listEntryUUID }: ChatIdentifiers, options?: { leavesCaret?: boolean }) =>
    DockedChatsService.openChatForResource({ workspaceId, listId, listEntryUuid: listEntryUUID }, options)

  return {
    highlight$: queued$.readOnly(),
    queueActivityToBeHighlighted: highlight => queued$.setValue(highlight),
    hasHighlightFor(chat) {
      const queued = peek(queued$)
      return queued !== null && isFor(queued, chat)
    },
    takeHighlightedActivityUUID(chat) {
      const queued = peek(queued$)
      if (!queued || !isFor(queued, chat)) return null
      queued$.setValue(null)
      return queued.activityUUID
    },

    openChatOverlay: chat => (canDock() ? dock(chat) : openChatDialog(dialogs, chat)),
    openChatOverlayAndHighlightActivity(highlight, options) {
      queued$.setValue(highlight)
      return canDock() ? dock(highlight, options) : openChatDialog(dialogs, highlight)
    },
    openChat({ workspace, list, listEntry }) {
      if (canDock()) return dock({ workspaceId: workspace?.id, listId: list?.id, listEntryUUID: listEntry?.uuid })
      if (list && listEntry)
        return TavrikUrlService.goToEntryState({
          listShortId: list.shortId,
          entryAllId: listEntry.shortId ?? listEntry.uuid,
        })
      if (list) return TavrikUrlService.goToListState({ listShortId: list.shortId, openChat: true })
      return workspace
        ? TavrikUrlService.goToWorkspaceState({ workspaceShortId: workspace.shortId, openChat: true })
        : Promise.resolve()
    },
    async onActivitySearchResultClicked(activity) {
      const { uuid: activityUUID, listId, listEntryUUID, workspaceId } = activity
      const chat = listId ? { listId, listEntryUUID } : { workspaceId }
      // Of other places the address names the message.
      if (canDock() || listEntryUUID) queued$.setValue({ ...chat, activityUUID })
      return canDock() ? dock(chat) : TavrikUrlService.openChatForActivity(activity)
    },
    async showChats() {
      if (canDock()) DockedChatsService.openChatPanel()
      else await open(dialogs.createDialog('ChatListDialog', {}, { mode: 'modal' }))
    },
    openChatForWorkspace: workspace =>
      canDock() ? dock({ workspaceId: workspace.id }) : ChatService.openChatForWorkspace(workspace),
    openChatForListEntry: entry =>
      canDock() ? dock({ listId: entry.listId, listEntryUUID: entry.uuid }) : ChatService.openChatForListEntry(entry),
    async ensureAndOpenPrivateChat(user) {
      if (!canDock()) return ChatService.ensureAndOpenPrivateChat(user)
      const { uuid } = await ChatService.ensurePrivateChat(user)
      DockedChatsService.open(uuid)
      return undefined
    },
  }
}
