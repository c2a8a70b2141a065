import type { Notification } from '#contract/notifications'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { ChatSettings, StoredSettings } from '#shared/settings/settings'

const isSilent = (chat: ChatSettings | undefined) => Boolean(chat?.muted_at || chat?.hidden_at)

/**
 * Whether the person has muted the list, or the chat in which it would be told. The nearest chat that they keep
 * decides.
 */
export function isMuted(
  { notificationSettingsPerList, chats }: StoredSettings,
  notification: Partial<Notification>,
): boolean {
  const { workspaceId, listId, listEntryUUID, activityType } = notification
  if (listId && notificationSettingsPerList?.[listId]?.muted_at) return true
  if (!Array.isArray(chats)) return false
  const find = (isMeant: (chat: ChatSettings) => unknown) => chats.find(chat => chat && isMeant(chat))
  const ofEntry = find(chat => listEntryUUID && chat.listId === listId && chat.listEntryUuid === listEntryUUID)
  if (ofEntry) return isSilent(ofEntry)
  const around =
    find(chat => listId && chat.listId === listId && !chat.listEntryUuid) ??
    find(chat => chat.workspaceId === workspaceId && !chat.listId)
  if (!around || isSilent(around) || !listEntryUUID) return isSilent(around)
  return Boolean(
    activityType === activityTypes.TYPE.COMMENT ? around.areEntryCommentsMuted : around.areEntryActivitiesMuted,
  )
}
