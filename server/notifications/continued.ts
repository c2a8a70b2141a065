/** Files come one by one, however many somebody chose. Those who have not read of the first hear of all in one notice. */
import { isEqual } from 'es-toolkit'
import type { Activity } from '#contract/activities'
import type { User } from '#contract/users'
import { continuesFiles, filesChangeOf } from '#shared/activities/added-files'
import { getNotificationTriggerTypeId } from '#shared/activities/notifications'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { isNotifiedBy } from '#shared/settings/settings'
import type { ResourceChange } from '../action'
import { findActivity } from '../activities/records'
import type { Consequence } from '../consequences'
import { timeToRead } from './mails'
import { changeNotification, findNotifications, leadNotification, removeNotifications } from './records'

/** In milliseconds. Whoever has the entry open reads of each file while the others still come. */
const maxUploadPauseMs = 30_000

/**
 * Lets the notice of the files before tell of these too. It goes when they were taken out again. Nothing where there is
 * none, or somebody else has changed them since.
 */
export function continueNotice(
  { database, now }: Consequence,
  receiver: User,
  activity: Activity,
): ResourceChange[] | undefined {
  const { listEntryId, elementId, userId } = activity
  const change = filesChangeOf(activity.changedData)
  if (!change || !listEntryId || !elementId || !userId) return undefined
  const [before] = findNotifications(
    database,
    'receiverId = ? AND listEntryId = ? AND elementId = ? AND notificationType = ? ORDER BY id DESC LIMIT 1',
    ...[receiver.id, listEntryId, elementId, notificationTypes.SUBSCRIPTION],
  )
  if (!before?.activityId || before.deprecated_at || before.senderId !== userId) return undefined
  const isWithin = (time: string | undefined, most: number) => Date.parse(time ?? '') >= Date.parse(now) - most
  // Once its mail was due, one that was read would bring none any more.
  const isOpen = before.isRead
    ? isWithin(before.updated_at, maxUploadPauseMs) && isWithin(before.created_at, timeToRead)
    : isWithin(before.updated_at, timeToRead)
  if (!isOpen) return undefined
  const told = filesChangeOf(before.activityChangedData ?? findActivity(database, before.activityId)?.changedData)
  if (!told || !continuesFiles(told, change)) return undefined
  if (isEqual(told.valueFrom, change.valueTo)) return removeNotifications(database, 'id = ?', before.id)
  const { valueFrom, valueFromAsStrings } = told
  const led = leadNotification(database, before, {
    activityId: activity.id,
    activityUUID: activity.uuid,
    activityChangedData: { files: { ...change, valueFrom, valueFromAsStrings } },
    updated_at: now,
  })
  if (!before.isRead) return [led]
  const isNew = isNotifiedBy(receiver.settings, getNotificationTriggerTypeId(before), 'notification')
  const { after } = changeNotification(database, before, { isRead: false, isNew })
  return [{ ...led, after }]
}
