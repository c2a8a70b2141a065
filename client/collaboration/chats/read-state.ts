/** What is new in each chat, and the user's own marks on it. */
import type { MinimalNotification } from '#contract/notifications'
import type { NotificationFilter } from '#shared/activities/notifications'
import { activityTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import type { ChatSettings } from '#shared/settings/settings'
import type { Chat, ChatPlace } from './chat'

export interface ChatCounts {
  total: number
  nonMuted: number
}

type CountedChat = Pick<Chat, 'workspace' | 'list' | 'listEntry'> & { includeTopicMessages?: boolean }

/** Null means "has none": the notifications of a list itself, without those of its entries. */
export function buildNewNotificationsFilter(given: CountedChat): NotificationFilter {
  const { workspace, list, listEntry, includeTopicMessages = false } = given
  if (listEntry) return { listId: listEntry.listId, listEntryId: listEntry.id }
  if (list) return includeTopicMessages ? { listId: list.id } : { listId: list.id, listEntryId: null }
  if (workspace)
    return includeTopicMessages ? { workspaceId: workspace.id } : { workspaceId: workspace.id, listId: null }
  throw new Error('Unexpected data')
}

const { IMPORTED_AT, COPIED_AT, BULK_COUNT, DELETED_ENTRIES } = activityTypes.TYPE
const ofManyEntries: readonly unknown[] = [IMPORTED_AT, COPIED_AT, BULK_COUNT, DELETED_ENTRIES]

/**
 * A reminder is no message, and reading the chat doesn't do what it reminds of. What became of many entries stands in the
 * inbox: the chat of their list has nothing new to show.
 */
const isOfChat = ({ notificationType, activityType }: MinimalNotification) =>
  notificationType !== notificationTypes.REMINDER && !ofManyEntries.includes(activityType)

const keysOf = ({
  workspaceId,
  listId,
  listEntryId,
}: Pick<MinimalNotification, 'workspaceId' | 'listId' | 'listEntryId'>) =>
  listEntryId ? `entry ${listEntryId}` : listId ? `list ${listId}` : `workspace ${workspaceId}`

export function countPerChat(
  chats: readonly Chat[],
  notifications: readonly MinimalNotification[],
): Readonly<Record<string, ChatCounts>> {
  const byPlace = new Map<string, ChatCounts>()
  for (const notification of notifications.filter(isOfChat)) {
    const key = keysOf(notification)
    const { total, nonMuted } = byPlace.get(key) ?? { total: 0, nonMuted: 0 }
    byPlace.set(key, { total: total + 1, nonMuted: nonMuted + Number(!notification.isMuted) })
  }
  const none = { total: 0, nonMuted: 0 }
  return Object.fromEntries(
    chats.map(({ uuid, workspaceId, listId, listEntryUuid, listEntry }) => {
      if (listEntryUuid) return [uuid, byPlace.get(`entry ${listEntry?.id}`) ?? none]
      return [uuid, byPlace.get(listId ? `list ${listId}` : `workspace ${workspaceId}`) ?? none]
    }),
  )
}

export const isChatMarkedAsUnread = (chat?: Pick<ChatSettings, 'marked_as_unread_at'>) =>
  Boolean(chat?.marked_as_unread_at)
export const isChatHidden = (chat?: Pick<ChatSettings, 'hidden_at'>) => Boolean(chat?.hidden_at)
export const isChatMuted = (chat?: Pick<ChatSettings, 'muted_at'>) => Boolean(chat?.muted_at)
export const isChatMutedOrHidden = (chat?: Pick<ChatSettings, 'hidden_at' | 'muted_at'>) =>
  isChatMuted(chat) || isChatHidden(chat)

export const placeOfChat = ({ workspaceId, listId, listEntryUuid }: ChatPlace) => ({
  ...(workspaceId && !listId && { workspaceId }),
  ...(listId && { listId }),
  ...(listEntryUuid && { listEntryUuid }),
})
