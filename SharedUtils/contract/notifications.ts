/** What a person is told of. */
import { actions, carries, commands, integer, loaders, requests, resources, type } from '#contract/define'
import type { Numbered } from '#contract/lists'
import { anyJson, ids } from '#contract/values'
import type { AppType } from '#shared/apps/apps'
import type { ActivityCreatedIn, ActivityType } from '#shared/constants/data-model/activities'
import type { minimalNewNotificationColumns, NotificationType } from '#shared/constants/data-model/notifications'

export interface Notification extends Numbered {
  notificationType: NotificationType
  receiverId?: number
  appTypes?: readonly AppType[]
  /** In a push, a platform may name one app in their place. */
  appType?: AppType
  activityId?: number | null
  activityUUID?: string | null
  activityType?: ActivityType | null
  activityMessage?: string | null
  /** Of a reaction, whose emoji is the message: the comment. */
  activityParentMessage?: string | null
  activityOriginData?: object | null
  activityCreated_in?: ActivityCreatedIn | null
  activityChangedData?: object | null
  activityBulk_rowcount?: number | null
  workspaceId?: number | null
  workspaceShortId?: string | null
  workspaceName?: string | null
  workspaceType?: string | null
  listId?: number | null
  listShortId?: string | null
  listName?: string | null
  listType?: string | null
  listEntryId?: number | null
  listEntryUUID?: string | null
  listEntryShortId?: string | null
  listEntryDisplayString?: string | null
  elementId?: number | null
  elementName?: string | null
  elementData?: object | null
  /** Null: `provider` says what caused it instead of a person. */
  senderId?: number | null
  senderDisplayname?: string
  senderFullname?: string
  senderUsername?: string
  senderImageLink?: string | null
  senderInitials?: string
  senderIsImagePreferred?: boolean
  provider?: string | null
  reminderId?: number | null
  reminderTitle?: string | null
  reminderDate?: string | null
  reminderChecked_at?: string | null
  isRead?: boolean
  /** Until the person has seen it, read or not. */
  isNew?: boolean
  isMuted?: boolean
  bookmarked_at?: string | null
}

/** All that the counts of new notifications need. */
export type MinimalNotification = Pick<Notification, (typeof minimalNewNotificationColumns)[number]>

export interface NotificationUpdate {
  isRead?: boolean
  isNew?: boolean
  isDeprecated?: boolean
  isBookmarked?: boolean
}

export interface NotificationPage {
  notifications: Notification[]
  thereAreMoreResults: boolean
  /** Whatever the filter. */
  newNotificationsCount: number
}

const number = { type: ['number', 'null', 'absent'] } as const
const truth = { type: ['boolean', 'null', 'absent'] } as const
const question = {
  limit: { type: 'number', default: 15 },
  skip: { type: 'number', default: 0 },
  direction: {
    type: 'string',
    default: 'desc',
    customCheck: (direction: string) => direction === 'asc' || direction === 'desc',
  },
  notificationId: number,
  listId: number,
  listEntryId: number,
  workspaceId: number,
  senderId: number,
  activityType: number,
  notificationType: { type: ['string', 'null', 'absent'] },
  reminderIds: { ...ids, type: ['array', 'null', 'absent'] },
  isRead: truth,
  isNew: truth,
  isBookmarked: truth,
  isDeprecated: truth,
  updatedOrCreatedSince: { type: ['string', 'date', 'null', 'absent'] },
} as const

export const notificationResources = resources({ NOTIFICATION: { id: integer } })

export const notificationActions = actions({
  /** Answers with those that changed; with null when they are too many to name. */
  UPDATE_NOTIFICATIONS: {
    resource: 'NOTIFICATIONS',
    payload: {
      where: {
        ...anyJson,
        customCheck: ({ reminderIds }: { reminderIds?: unknown }) => reminderIds == null || Array.isArray(reminderIds),
      },
      update: anyJson,
    },
    result: type<Notification[] | null>(),
  },
})

export const notificationRequests = requests({
  'GET users/me/notifications': { query: question, answer: type<NotificationPage>() },
  'GET users/me/notifications/:notificationAllId': { answer: type<Notification>() },
  'GET users/me/new-notifications-in-minimal-format': { answer: type<MinimalNotification[]>() },
  'PUT users/me/notifications': carries(notificationActions.UPDATE_NOTIFICATIONS),
})

export const notificationLoaders = loaders({
  NOTIFICATIONS: {
    load: { params: question, result: type<NotificationPage>() },
    loadUsingAllId: { params: { notificationAllId: { type: 'any' } }, result: type<Notification>() },
  },
  MINIMAL_NEW_NOTIFICATIONS: { load: { result: type<readonly MinimalNotification[]>() } },
})

export const notificationCommands = commands({ syncMinimalNewNotifications: { result: type<null>() } })

declare module '#contract/define' {
  interface Resources {
    /** Those that were loaded or pushed, by id. */
    NOTIFICATIONS: Readonly<Record<number, Notification>>
    NOTIFICATION: Notification
    /** All that are new and not archived, by id. */
    MINIMAL_NEW_NOTIFICATIONS: readonly MinimalNotification[]
  }
  interface ResourceIdentifiers extends NotificationResources {}
  interface Actions extends NotificationActions {}
  interface Requests extends NotificationRequests {}
  interface Commands extends NotificationCommands {}
  interface LoaderAreas {
    notifications: typeof notificationLoaders
  }
}
declare module '#contract/socket' {
  interface Pushes {
    /** Null: too many changed to name them. */
    notifications: { data: Notification[] | null }
  }
}
type NotificationResources = typeof notificationResources
type NotificationActions = typeof notificationActions
type NotificationRequests = typeof notificationRequests
type NotificationCommands = typeof notificationCommands
