/** What a chat is, and what follows from its records alone. */
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import type { ListSynchronization, WorkspaceSynchronization } from '#contract/synchronization'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { TavrikError } from '#shared/errors/errors'
import { isListTaskListOfChat, isWorkspaceChat, isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { chatUuidOf } from '#shared/settings/chat-settings'
import { type ChatSettings, getDefaultChatSettings } from '#shared/settings/settings'

const { TYPE, CREATED_IN, FILTER } = activityTypes

/** Belongs to a workspace, a list or an entry: the most specific one that is named. */
export interface Chat extends ChatSettings {
  synchronization?: ListSynchronization | WorkspaceSynchronization | null
  /** The newest message. */
  lastActivity?: Activity | null
  /** Somebody has written there, however long ago. */
  isWrittenIn?: boolean
  /** The newest message could not be loaded, and is asked for again. The chat can be used all the same. */
  lastActivityError?: TavrikError | null
  workspace?: Workspace | null
  list?: List | null
  listEntry?: ListEntry | null
  /** Those that the newest message carries, as far as they could be loaded. */
  enrichmentListEntries?: readonly ListEntry[]
  /** It could not be loaded. The record stays, and the next build tries again. */
  error?: TavrikError
}

export interface ChatPlace {
  workspaceId?: number | null | undefined
  listId?: number | null | undefined
  listEntryUuid?: string | null | undefined
}

export const isPrivateChat = ({ workspace }: Pick<Chat, 'workspace'>): boolean =>
  Boolean(workspace && isWorkspacePrivateChat(workspace))
/** That of a list or folder in which nobody has ever written: its people know nothing else of it than that it was made. */
export const isSilent = (chat: Chat): boolean =>
  !chat.isWrittenIn && !chat.listEntryUuid && !chat.error && !isPersonalChat(chat)
export const isPersonalChat = ({ workspace }: Pick<Chat, 'workspace'>): boolean =>
  Boolean(workspace && isWorkspaceChat(workspace))

/** In a list that is too long for this device: only the server knows what was said there. */
export const isKeptOnServerOnly = ({ synchronization }: Pick<Chat, 'synchronization'>): boolean =>
  Boolean(synchronization && 'deactivated_at' in synchronization && synchronization.deactivated_at)

const newSettings = (place: Pick<ChatSettings, 'workspaceId' | 'listId' | 'listEntryUuid'>): ChatSettings => ({
  uuid: chatUuidOf(place),
  ...place,
  ...getDefaultChatSettings(),
})

/**
 * One record a chat, stored or not: those of workspaces, of lists, and of the entries whose chats the user keeps.
 * Stored records of places that are gone drop out here, and stay stored: the place may come back.
 */
export function getEffectiveChatSettings(
  stored: readonly ChatSettings[] | undefined,
  workspaces: readonly Workspace[],
  mayRead: (workspace: Workspace) => boolean,
): ChatSettings[] {
  const ofWorkspaces = new Map<number, ChatSettings>()
  const ofLists = new Map<number, ChatSettings>()
  const ofEntries: ChatSettings[] = []
  for (const record of stored ?? []) {
    const settings = { ...getDefaultChatSettings(), ...record }
    if (record.listEntryUuid) ofEntries.push(settings)
    else if (typeof record.listId === 'number') ofLists.set(record.listId, settings)
    else if (typeof record.workspaceId === 'number') ofWorkspaces.set(record.workspaceId, settings)
  }
  const chatsOfWorkspaces = workspaces.flatMap(workspace =>
    workspace.id === undefined || !mayRead(workspace)
      ? []
      : (ofWorkspaces.get(workspace.id) ?? newSettings({ workspaceId: workspace.id })),
  )
  const chatsOfLists = workspaces.flatMap(workspace =>
    (workspace.lists ?? []).flatMap(list =>
      !list?.id || isListTaskListOfChat({ list, workspace })
        ? []
        : (ofLists.get(list.id) ?? newSettings({ listId: list.id })),
    ),
  )
  return [...chatsOfWorkspaces, ...chatsOfLists, ...ofEntries]
}

export function findChatIn<T extends ChatPlace>(chats: readonly T[], place: ChatPlace): T | undefined {
  const { workspaceId, listId, listEntryUuid } = place
  if (listEntryUuid) return chats.find(chat => chat.listId === listId && chat.listEntryUuid === listEntryUuid)
  if (listId) return chats.find(chat => chat.listId === listId && !chat.listEntryUuid)
  return workspaceId ? chats.find(chat => chat.workspaceId === workspaceId && !chat.listId) : undefined
}

/** Where live messages such as "is typing" belong. Absent where no place is named. */
export function getChatLiveActionKey({ workspaceId, listId, listEntryUuid }: ChatPlace): string | undefined {
  return listId || workspaceId ? chatUuidOf({ workspaceId, listId, listEntryUuid }) : undefined
}

type CommentSource = ChatPlace & Pick<Partial<ChatSettings>, 'areEntryCommentsVisible'>
/** The fields that a comment of this chat has, and no other comment. Its people may want to read those of entries here. */
export function getActivityFilterParams(chat: CommentSource): Partial<Activity> {
  const { workspaceId, listId, listEntryUuid, areEntryCommentsVisible } = chat
  if (listEntryUuid) return { listId, listEntryUUID: listEntryUuid }
  const place = listId ? { listId } : { workspaceId }
  return areEntryCommentsVisible ? place : { ...place, created_in: listId ? CREATED_IN.LIST : CREATED_IN.WORKSPACE }
}
export function isCommentOf(chat: CommentSource, activity: Activity): boolean {
  return (
    activity.type === TYPE.COMMENT &&
    Object.entries(getActivityFilterParams(chat)).every(([key, value]) => activity[key as keyof Activity] === value)
  )
}

export const getFilterOfChat = (chat: Pick<Chat, 'workspace'>) =>
  isPrivateChat(chat) ? FILTER.PRIVATE_CHAT : FILTER.CHAT

type ShownChat = CommentSource & Pick<Chat, 'workspace'> & Pick<Partial<ChatSettings>, 'areEntryActivitiesVisible'>
/** At which levels the messages were written that a chat shows; null stands for all. */
export function getLevelsOfChat({ listId, listEntryUuid, areEntryCommentsVisible }: ShownChat): number[] | null {
  if (listEntryUuid || areEntryCommentsVisible) return null
  return [listId ? CREATED_IN.LIST : CREATED_IN.WORKSPACE]
}
export const getShownFilterOfChat = (chat: ShownChat): number =>
  chat.areEntryActivitiesVisible ? FILTER.NONE : getFilterOfChat(chat)

const timeOf = (time: string | null | undefined) => Date.parse(time ?? '') || 0

/** When it was made, or when something was last said in it. */
export function getChatTimestamp(chat: Chat): string | undefined {
  const { listEntryUuid, created_at, list, workspace, lastActivity } = chat
  if (chat.error) return created_at
  const created = listEntryUuid ? created_at : (list ?? workspace)?.created_at
  return lastActivity && timeOf(lastActivity.created_at) > timeOf(created) ? lastActivity.created_at : created
}

/** What is pinned comes first, then what has news. */
export function sortChats(chats: readonly Chat[]): Chat[] {
  return chats
    .map(chat => ({ chat, time: timeOf(getChatTimestamp(chat)) }))
    .sort(
      (one, other) =>
        Number(Boolean(other.chat.pinned_at)) - Number(Boolean(one.chat.pinned_at)) || other.time - one.time,
    )
    .map(({ chat }) => chat)
}
