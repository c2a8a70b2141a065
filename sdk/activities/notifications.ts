/** How notifications enter the store. The list of new ones follows each of them. */
import { isEqual, keyBy, sortBy } from 'es-toolkit'
import type { MinimalNotification, Notification } from '#contract/notifications'
import { countsAsNew, toMinimal } from '#shared/activities/notification-states'
import type { Data, DataStep } from '../interfaces'
import { isOutdated } from '../storage/merge'

/** When a device holds more at its start, only the newest stay. */
const maxKept = 1000
const keptAfterTrimming = 200

export const notificationsOf = (data: Data): Notification[] => Object.values(data.get('NOTIFICATIONS', {}) ?? {})
export const newNotificationsOf = (data: Data): readonly MinimalNotification[] =>
  data.get('MINIMAL_NEW_NOTIFICATIONS', {}) ?? []

export function setNewNotifications(step: DataStep, minimal: readonly MinimalNotification[]): void {
  const sorted = sortBy(minimal, ['id'])
  if (!isEqual(sorted, step.get('MINIMAL_NEW_NOTIFICATIONS', {}))) step.set('MINIMAL_NEW_NOTIFICATIONS', {}, sorted)
}

export function putNotifications(step: DataStep, notifications: readonly Notification[]): void {
  if (!notifications.length) return
  for (const notification of notifications) {
    const identifiers = { id: notification.id }
    if (!isEqual(notification, step.get('NOTIFICATION', identifiers)))
      step.set('NOTIFICATION', identifiers, notification)
  }
  const ids = new Set(notifications.map(({ id }) => id))
  const others = newNotificationsOf(step).filter(({ id }) => !ids.has(id))
  setNewNotifications(step, [...others, ...notifications.filter(countsAsNew).map(toMinimal)])
}

export const takeNotifications = (step: DataStep, arrived: readonly Notification[]): void =>
  putNotifications(
    step,
    arrived.filter(notification => !isOutdated(notification, step.get('NOTIFICATION', { id: notification.id }))),
  )

/**
 * All new ones. Held ones that say otherwise were read, or marked unread, elsewhere: so much is known of them until
 * they are loaded again.
 */
export function takeAllNewNotifications(step: DataStep, minimal: readonly MinimalNotification[]): void {
  const ids = new Set(minimal.map(({ id }) => id))
  for (const held of notificationsOf(step)) {
    const isNew = ids.has(held.id)
    if (countsAsNew(held) !== isNew)
      step.set('NOTIFICATION', { id: held.id }, { ...held, isNew, isRead: !isNew, deprecated_at: null })
  }
  setNewNotifications(step, minimal)
}

export function trimNotifications(step: DataStep): void {
  const held = notificationsOf(step)
  if (held.length <= maxKept) return
  const newest = sortBy(held, ['id']).slice(-keptAfterTrimming)
  step.set(
    'NOTIFICATIONS',
    {},
    keyBy(newest, ({ id }) => id),
  )
}
