/** Files come one by one, however many somebody chose. Those who have not read of the first hear of all in one notice. */
import { isEqual } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import type { ResourceChange } from '../action'
import { findActivity } from '../activities/records'
import type { Consequence } from '../consequences'
import { timeToRead } from './mails'
import { findNotifications, leadNotification, removeNotifications } from './records'

const filesOf = (changedData: object | null | undefined) => (changedData as { files?: ValueChange } | null)?.files

/**
 * Lets the notice of the files before tell of these too. It goes when they were taken out again. Nothing where there is
 * none, or somebody else has changed them since.
 */
export function continueNotice(
  { database, now }: Consequence,
  receiverId: number,
  activity: Activity,
): ResourceChange[] | undefined {
  const { listEntryId, elementId, userId } = activity
  const change = filesOf(activity.changedData)
  if (!change || !listEntryId || !elementId || !userId) return undefined
  const [before] = findNotifications(
    database,
    'receiverId = ? AND listEntryId = ? AND elementId = ? AND notificationType = ? ORDER BY id DESC LIMIT 1',
    ...[receiverId, listEntryId, elementId, notificationTypes.SUBSCRIPTION],
  )
  const isRecent = Date.parse(before?.updated_at ?? '') >= Date.parse(now) - timeToRead
  if (!before?.activityId || !isRecent || before.isRead || before.deprecated_at || before.senderId !== userId)
    return undefined
  const told = filesOf(before.activityChangedData ?? findActivity(database, before.activityId)?.changedData)
  if (!told || !isEqual(told.valueTo, change.valueFrom)) return undefined
  if (isEqual(told.valueFrom, change.valueTo)) return removeNotifications(database, 'id = ?', before.id)
  const { valueFrom, valueFromAsStrings } = told
  return [
    leadNotification(database, before, {
      activityId: activity.id,
      activityUUID: activity.uuid,
      activityChangedData: { files: { ...change, valueFrom, valueFromAsStrings } },
      updated_at: now,
    }),
  ]
}
