/** What decides about notifications: which of them a filter means, and under whose settings one falls. */
import type { Notification } from '#contract/notifications'
import { type ActivityType, activityTypes } from '../constants/data-model/activities'
import {
  type NotificationTriggerId,
  type NotificationType,
  notificationTypes,
} from '../constants/data-model/notifications'

/** Each criterion that is given must hold. Archived notifications are meant only when asked for. */
export interface NotificationFilter {
  notificationId?: number | null
  /** Only those up to this one: their numbers are in the order of their times. */
  lastNotificationId?: number | null
  listId?: number | null
  listEntryId?: number | null
  workspaceId?: number | null
  senderId?: number | null
  reminderIds?: readonly number[] | null
  notificationType?: NotificationType | null
  activityType?: ActivityType | null
  isRead?: boolean | null
  isNew?: boolean | null
  isBookmarked?: boolean | null
  isDeprecated?: boolean | null
  updatedOrCreatedSince?: string | Date | null
}

/** Filters also arrive from addresses: a criterion of another kind than expected asks for nothing. */
const agrees = (kind: 'number' | 'boolean' | 'string', wanted: unknown, actual: unknown) =>
  typeof wanted !== kind || wanted === actual

/** Null means the notifications that have none, such as those of a list itself without those of its entries. */
const isInPlace = (wanted: unknown, actual: unknown) =>
  wanted === null ? (actual ?? null) === null : agrees('number', wanted, actual)

export function doesNotificationMatchFilter(notification: Partial<Notification>, filter: NotificationFilter): boolean {
  const { updatedOrCreatedSince, reminderIds } = filter
  return (
    Boolean(notification.deprecated_at) === (filter.isDeprecated === true) &&
    agrees('number', filter.notificationId, notification.id) &&
    (typeof filter.lastNotificationId !== 'number' || (notification.id ?? 0) <= filter.lastNotificationId) &&
    isInPlace(filter.listId, notification.listId) &&
    isInPlace(filter.listEntryId, notification.listEntryId) &&
    isInPlace(filter.workspaceId, notification.workspaceId) &&
    agrees('number', filter.senderId, notification.senderId) &&
    agrees('number', filter.activityType, notification.activityType) &&
    agrees('string', filter.notificationType, notification.notificationType) &&
    agrees('boolean', filter.isRead, notification.isRead) &&
    agrees('boolean', filter.isNew, notification.isNew) &&
    agrees('boolean', filter.isBookmarked, Boolean(notification.bookmarked_at)) &&
    (!reminderIds || reminderIds.some(id => id === notification.reminderId)) &&
    (!updatedOrCreatedSince ||
      !notification.updated_at ||
      new Date(notification.updated_at) >= new Date(updatedOrCreatedSince))
  )
}

/** The group of the user's settings that says how this one reaches the user. */
export function getNotificationTriggerTypeId({
  notificationType,
  activityType,
}: {
  notificationType: string
  activityType?: number | null
}): NotificationTriggerId {
  if (notificationType === notificationTypes.REMINDER) return 'reminders'
  if (notificationType === notificationTypes.MENTION) return 'mentions'
  if (activityType === activityTypes.TYPE.COMMENT) return 'comments'
  return notificationType === notificationTypes.SUBSCRIPTION ? 'activities' : 'general'
}
