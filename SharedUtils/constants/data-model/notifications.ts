/**
 * What a notification is about, how people group notifications in their settings, and the ways by which one reaches
 * them.
 */
import type { ValueOf } from './value-of'

export const notificationTypes = {
  PERSON_ADDED: 'personAdded',
  LIST_SHARE: 'listShare',
  WORKSPACE_SHARE: 'workspaceShare',
  /** An activity on something that the user follows. */
  SUBSCRIPTION: 'subscription',
  REMINDER: 'reminder',
  MENTION: 'mention',
  PRIVATE_CHAT: 'privateChat',
  GROUP_CHAT: 'groupChat',
  REACTION: 'reaction',
  MEETING_STARTED: 'meetingStarted',
} as const
export type NotificationType = ValueOf<typeof notificationTypes>

/** The groups that a user configures, in the order of the settings page. */
export const notificationTriggers = {
  GENERAL: { id: 'general', name: 'Share', translateId: 'NOTIFICATIONS.SETTINGS.TRIGGERS.GENERAL' },
  ACTIVITIES: { id: 'activities', name: 'Activities', translateId: 'NOTIFICATIONS.SETTINGS.TRIGGERS.ACTIVITIES' },
  COMMENTS: { id: 'comments', name: 'Comments', translateId: 'NOTIFICATIONS.SETTINGS.TRIGGERS.COMMENTS' },
  REMINDERS: { id: 'reminders', name: 'Reminders', translateId: 'NOTIFICATIONS.SETTINGS.TRIGGERS.REMINDERS' },
  MENTIONS: { id: 'mentions', name: '@Mentions', translateId: 'NOTIFICATIONS.SETTINGS.TRIGGERS.MENTIONS' },
} as const
export type NotificationTriggerId = ValueOf<typeof notificationTriggers>['id']

/** The ways to the user, in the order of the settings page. */
export const notificationUiTypes = {
  EMAIL: {
    id: 'email',
    name: 'Email',
    translateId: 'NOTIFICATIONS.SETTINGS.TYPES.EMAIL',
    descriptionTranslateId: 'NOTIFICATIONS.SETTINGS.TYPES.EMAIL_DESCRIPTION',
    iconClassNames: 'ti ti-mail',
  },
  TOAST: {
    id: 'toast',
    name: 'Toast',
    translateId: 'NOTIFICATIONS.SETTINGS.TYPES.TOAST',
    descriptionTranslateId: 'NOTIFICATIONS.SETTINGS.TYPES.TOAST_DESCRIPTION',
    iconClassNames: 'ti ti-dummy-template2',
  },
  NOTIFICATION: {
    id: 'notification',
    name: 'Notification',
    translateId: 'NOTIFICATIONS.SETTINGS.TYPES.NOTIFICATION',
    descriptionTranslateId: 'NOTIFICATIONS.SETTINGS.TYPES.NOTIFICATION_DESCRIPTION',
    iconClassNames: 'ti ti-notifications-o',
  },
  DESKTOP_NOTIFICATION: {
    id: 'desktopNotification',
    name: 'Desktop',
    translateId: 'NOTIFICATIONS.SETTINGS.TYPES.DESKTOP_NOTIFICATION',
    descriptionTranslateId: 'NOTIFICATIONS.SETTINGS.TYPES.DESKTOP_NOTIFICATION_DESCRIPTION',
    iconClassNames: 'fa fa-desktop',
  },
  PUSH_NOTIFICATION: {
    id: 'pushNotification',
    name: 'Mobile',
    translateId: 'NOTIFICATIONS.SETTINGS.TYPES.PUSH_NOTIFICATION',
    descriptionTranslateId: 'NOTIFICATIONS.SETTINGS.TYPES.PUSH_NOTIFICATION_DESCRIPTION',
    iconClassNames: 'fa fa-mobile',
  },
} as const
export type NotificationUiTypeId = ValueOf<typeof notificationUiTypes>['id']

/** All that the store keeps of each new notification, for the unread counts. */
export const minimalNewNotificationColumns = [
  'id',
  'shortId',
  'uuid',
  'listId',
  'workspaceId',
  'listEntryId',
  'elementId',
  'activityId',
  'isMuted',
  'notificationType',
  'updated_at',
  'activityType',
] as const
