/** What a person is told of. */
import type { Stored } from '#contract/lists'
import type { AppType } from '#shared/apps'
import type { ActivityCreatedIn, ActivityType } from '#shared/constants/data-model/activities'
import type { NotificationType } from '#shared/constants/data-model/notifications'

export interface Notification extends Stored {
  notificationType: NotificationType
  receiverId?: number
  appTypes?: readonly AppType[]
  activityId?: number | null
  activityUUID?: string | null
  activityType?: ActivityType | null
  activityMessage?: string | null
  activityCreated_in?: ActivityCreatedIn | null
  activityChangedData?: object | null
  activityBulk_rowcount?: number | null
  workspaceId?: number | null
  workspaceShortId?: string | null
  workspaceName?: string | null
  listId?: number | null
  listShortId?: string | null
  listName?: string | null
  listEntryId?: number | null
  listEntryShortId?: string | null
  listEntryDisplayString?: string | null
  elementId?: number | null
  elementName?: string | null
  /** Null: `provider` says what caused it instead of a person. */
  senderId?: number | null
  senderDisplayname?: string
  senderUsername?: string
  senderImageLink?: string | null
  senderInitials?: string
  senderIsImagePreferred?: boolean
  provider?: string | null
  reminderId?: number | null
  reminderTitle?: string | null
  isRead?: boolean
  /** Until the person has seen it, read or not. */
  isNew?: boolean
  isMuted?: boolean
  bookmarked_at?: string | null
}
