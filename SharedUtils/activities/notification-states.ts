/** What people do to their notifications, and which of them count as new. */
import { pick } from 'es-toolkit'
import type { MinimalNotification, Notification, NotificationUpdate } from '#contract/notifications'
import type { User } from '#contract/users'
import { minimalNewNotificationColumns } from '../constants/data-model/notifications'

type State = Pick<Notification, 'isRead' | 'isNew' | 'deprecated_at' | 'bookmarked_at'>

export const updateKeys = ['isRead', 'isNew', 'isDeprecated', 'isBookmarked'] as const

/** The update that leads to the state in which it is. */
export const updateTo = ({ isRead, isNew, deprecated_at, bookmarked_at }: State): Required<NotificationUpdate> => ({
  isRead: Boolean(isRead),
  isNew: Boolean(isNew),
  isDeprecated: Boolean(deprecated_at),
  isBookmarked: Boolean(bookmarked_at),
})

/** What an update changes of it. Values that are no truths ask for nothing. */
export function findStateChange(notification: State, update: NotificationUpdate, now: string): State | undefined {
  const present = updateTo(notification)
  const changes = (key: keyof NotificationUpdate) => typeof update[key] === 'boolean' && update[key] !== present[key]
  if (!updateKeys.some(changes)) return undefined
  return {
    ...(changes('isRead') && { isRead: update.isRead }),
    ...(changes('isNew') && { isNew: update.isNew }),
    ...(changes('isDeprecated') && { deprecated_at: update.isDeprecated ? now : null }),
    ...(changes('isBookmarked') && { bookmarked_at: update.isBookmarked ? now : null }),
  }
}

type Sender = Partial<
  Pick<User, 'initials' | 'username' | 'fullname' | 'displayname' | 'imageLink' | 'isImagePreferred'>
>

export const senderFieldsOf = (user: Sender) =>
  ({
    senderDisplayname: user.displayname,
    senderFullname: user.fullname,
    senderUsername: user.username,
    senderInitials: user.initials,
    senderImageLink: user.imageLink,
    senderIsImagePreferred: user.isImagePreferred,
  }) satisfies Partial<Notification>

export const countsAsNew = ({ isNew, deprecated_at }: State): boolean => Boolean(isNew) && !deprecated_at
export const toMinimal = (notification: MinimalNotification): MinimalNotification =>
  pick(notification, minimalNewNotificationColumns)
