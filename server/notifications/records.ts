/** How notifications lie in their table. What their activity says and who sent them is looked up when they are read. */
import { omit, pick } from 'es-toolkit'
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { getNotificationTriggerTypeId } from '#shared/activities/notifications'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { isNotifiedBy } from '#shared/settings/settings'
import { createUUID } from '#shared/utils/random'
import type { ResourceChange } from '../action'
import { table } from '../core/table'
import type { Database } from '../runtime'
import { isMuted } from './muting'

export type NotificationChange = ResourceChange & { resource: 'NOTIFICATION' }
export type NewNotification = Pick<Notification, 'notificationType'> & Partial<Notification>

/** When more change at once, devices load anew what they show. */
export const maxNamedRecords = 200

type Row = Notification & { content?: object }
const notifications = table<Row>('notifications', {
  objects: ['content'],
  truths: ['isRead', 'isNew', 'isMuted'],
  hasShortId: true,
})
const fromRow = ({ content, ...row }: Row): Notification => ({ ...content, ...row })

export const findNotifications = (database: Database, where: string, ...values: (string | number)[]): Notification[] =>
  notifications.findAll(database, where, ...values).map(fromRow)

/** What it says lies in one column, but for what is asked for. */
const columns = [
  'notificationType',
  'senderId',
  'workspaceId',
  'listId',
  'listEntryId',
  'elementId',
  'activityId',
  'activityType',
  'reminderId',
  'isRead',
  'isNew',
  'updated_at',
  'bookmarked_at',
  'deprecated_at',
] as const

export function changeNotification(
  database: Database,
  before: Notification,
  values: Partial<Notification>,
): NotificationChange {
  const said = omit(values, columns)
  const content = Object.keys(said).length ? { ...notifications.get(database, before.id).content, ...said } : undefined
  const after = fromRow(notifications.change(database, before.id, { ...pick(values, columns), content }))
  return { resource: 'NOTIFICATION', before, after }
}

export function removeNotifications(database: Database, where: string, value: number): NotificationChange[] {
  const removed = findNotifications(database, where, value)
  if (removed.length) database.prepare(`DELETE FROM notifications WHERE ${where}`).run(value)
  return removed.map(before => ({ resource: 'NOTIFICATION', before }))
}

/**
 * A person who has switched off the notices of this kind in the app still finds it in their inbox, but it is not
 * counted.
 */
export function addNotification(
  { database, now }: { database: Database; now: string },
  receiver: User,
  given: NewNotification,
): NotificationChange {
  const { notificationType } = given
  const isAddressed = notificationType === notificationTypes.MENTION || notificationType === notificationTypes.REMINDER
  const row = notifications.add(database, {
    ...pick(given, columns),
    content: omit(given, columns),
    uuid: createUUID(),
    receiverId: receiver.id,
    isRead: false,
    isNew: isNotifiedBy(receiver.settings, getNotificationTriggerTypeId(given), 'notification'),
    isMuted: !isAddressed && isMuted(receiver.settings ?? {}, given),
    created_at: now,
    updated_at: now,
  })
  return { resource: 'NOTIFICATION', after: fromRow(row) }
}
