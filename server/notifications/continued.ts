/**
 * Whoever has not read of a change yet hears nothing of it once it was taken back. Files come one by one, however many
 * somebody chose: one notice tells of all. So does one of a title that is put right, and of a card that passes columns.
 */
import { isEqual } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import { baseOf } from '#contract/base'
import type { ActionObject } from '#contract/define'
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { continuesFiles, filesChangeOf } from '#shared/activities/added-files'
import { getNotificationTriggerTypeId } from '#shared/activities/notifications'
import { activityTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { isNotifiedBy } from '#shared/settings/settings'
import type { ResourceChange } from '../action'
import { findActivities, findActivity } from '../activities/records'
import type { Consequence } from '../consequences'
import type { Database } from '../runtime'
import { timeToRead } from './mails'
import { changeNotification, findNotifications, leadNotification, removeNotifications } from './records'

/** In milliseconds. Whoever has the entry open reads of each file while the others still come. */
const maxUploadPauseMs = 30_000

const { BULK_COUNT, DEPRECATED_AT, RESTORED_AT, UPDATED_AT } = activityTypes.TYPE

/** Whether the later change leaves the entry as it was before the earlier one. */
function isTakenBack(earlier: Activity, later: Activity): boolean {
  if (later.type === RESTORED_AT) return earlier.type === DEPRECATED_AT
  if (later.type !== UPDATED_AT || earlier.type !== UPDATED_AT) return false
  const [before, after] = [earlier, later].map(({ changedData }) => (changedData ?? {}) as Record<string, ValueChange>)
  const [key = '', ...others] = Object.keys(after ?? {})
  const was = before?.[key]
  const is = after?.[key]
  return !others.length && isEqual(was?.valueTo, is?.valueFrom) && isEqual(was?.valueFrom, is?.valueTo)
}

/** Drops the notice of what this takes back, as an undo does. Nothing where they have read it, or there was none. */
export function dropTakenBack(
  { database, now }: Consequence,
  receiver: User,
  activity: Activity,
): ResourceChange[] | undefined {
  const { type, listEntryId, elementId = null, userId } = activity
  if (!listEntryId || !userId || (type !== RESTORED_AT && type !== UPDATED_AT)) return undefined
  const [told] = findNotifications(
    database,
    'receiverId = ? AND listEntryId = ? AND elementId IS ? AND notificationType = ? AND activityType = ? ORDER BY id DESC LIMIT 1',
    ...([
      receiver.id,
      listEntryId,
      elementId,
      notificationTypes.SUBSCRIPTION,
      type === RESTORED_AT ? DEPRECATED_AT : type,
    ] as number[]),
  )
  const isOpen = told && !told.isRead && !told.deprecated_at && told.senderId === userId
  if (!isOpen || !told.activityId || Date.parse(told.created_at ?? '') < Date.parse(now) - timeToRead) return undefined
  const earlier = findActivity(database, told.activityId)
  return earlier && isTakenBack(earlier, activity) ? removeNotifications(database, 'id = ?', told.id) : undefined
}

/**
 * Of a change of many entries one notice tells. Who has not read it yet hears nothing of each that is set back: an undo
 * does so one by one.
 */
export function leaveSetBack(
  { database, now, changes, causeOf }: Consequence,
  receiver: User,
  activity: Activity,
): ResourceChange[] | undefined {
  const { id, type, listId, listEntryId, elementId, userId } = activity
  if (!id || type !== UPDATED_AT || !listId || !listEntryId || !elementId || !userId) return undefined
  const [ofMany] = findNotifications(
    database,
    'receiverId = ? AND listId = ? AND senderId = ? AND activityType = ? AND isRead = 0 AND created_at >= ? LIMIT 1',
    ...[receiver.id as number, listId, userId, BULK_COUNT],
    new Date(Date.parse(now) - timeToRead).toISOString(),
  )
  if (!ofMany) return undefined
  const [earlier] = findActivities(
    database,
    'listEntryId = ? AND elementId = ? AND type = ? AND id < ? ORDER BY id DESC LIMIT 1',
    ...[listEntryId, elementId, UPDATED_AT, id],
  )
  const isKnown = earlier?.userId === userId && isTakenBack(earlier, activity)
  // Of very many at once the history of each says nothing. Only an undo leaves the subtasks as they are.
  const isUndone = () => {
    const change = changes.find(({ resource, after }) => resource === 'LIST_ENTRY' && after?.id === listEntryId)
    const cause = change && causeOf(change)
    const isAfterMany = ofMany.elementId === elementId && (earlier?.created_at ?? '') < (ofMany.created_at ?? '')
    if (!isAfterMany || cause?.action !== 'UPDATE_LIST_ENTRY') return false
    return baseOf((cause as ActionObject<'UPDATE_LIST_ENTRY'>).payload).undoes === 'step'
  }
  if (!isKnown && !isUndone()) return undefined
  return earlier && findNotifications(database, 'activityId = ? AND receiverId = ?', earlier.id, receiver.id).length
    ? undefined
    : []
}

/**
 * Whoever gives a task away goes on writing it: the day, the notes, further people. Who has not read yet that it is theirs
 * finds all of it there, under its present name: a copy gets its own after it was given. A stage that changes says something
 * of its own.
 */
export function joinAssignment(
  { database, now }: Consequence,
  receiver: User,
  { type, listEntryId, userId, changedData, listEntryDisplayString }: Activity,
): ResourceChange[] | undefined {
  const { categories } = (changedData ?? {}) as Record<string, ValueChange>
  if (type !== UPDATED_AT || !listEntryId || !userId || (categories?.valueFrom as unknown[] | null)?.length)
    return undefined
  const [told] = findNotifications(
    database,
    'receiverId = ? AND listEntryId = ? AND notificationType = ? AND senderId = ? AND isRead = 0 AND created_at >= ? LIMIT 1',
    ...[receiver.id, listEntryId, notificationTypes.PERSON_ADDED, userId],
    new Date(Date.parse(now) - timeToRead).toISOString(),
  )
  if (!told) return undefined
  const isCalledSo = told.listEntryDisplayString === listEntryDisplayString
  return isCalledSo ? [] : [leadNotification(database, told, { listEntryDisplayString, updated_at: now })]
}

/** In milliseconds. A card that is moved by keys passes each column on its way. */
const maxPassingMs = 10_000
/**
 * What is typed is put right later. A stage is chosen: it says something of its own unless the next one follows at once. So
 * does a person.
 */
const continuedFor = { text: timeToRead, number: timeToRead, link: timeToRead, categories: maxPassingMs }
const continuedKeys = Object.keys(continuedFor) as (keyof typeof continuedFor)[]

/** The notice that a change of the same field by the same person would continue, if there is one. */
function findContinued(
  database: Database,
  receiver: User,
  { listEntryId, elementId, userId }: Activity,
): (Notification & { activityId: number }) | undefined {
  if (!listEntryId || !elementId || !userId) return undefined
  const [before] = findNotifications(
    database,
    'receiverId = ? AND listEntryId = ? AND elementId = ? AND notificationType = ? ORDER BY id DESC LIMIT 1',
    ...[receiver.id, listEntryId, elementId, notificationTypes.SUBSCRIPTION],
  )
  const { activityId, deprecated_at, senderId } = before ?? {}
  return before && activityId && !deprecated_at && senderId === userId ? { ...before, activityId } : undefined
}

/** Lets an unread notice of a value say what stands there now: a title that is put right at once is one news. */
export function continueValue(
  { database, now }: Consequence,
  receiver: User,
  activity: Activity,
): ResourceChange[] | undefined {
  const changes = (activity.changedData ?? {}) as Record<string, ValueChange>
  const key = continuedKeys.find(each => changes[each])
  if (!key || activity.type !== UPDATED_AT) return undefined
  const before = findContinued(database, receiver, activity)
  const since = Date.parse(now) - continuedFor[key]
  if (!before || before.isRead || Date.parse(before.created_at ?? '') < since) return undefined
  const told = before.activityChangedData ?? findActivity(database, before.activityId)?.changedData
  const earlier = (told as Record<string, ValueChange> | undefined)?.[key]
  if (!earlier || !isEqual(earlier.valueTo, changes[key]?.valueFrom)) return undefined
  if (isEqual(earlier.valueFrom, changes[key]?.valueTo)) return removeNotifications(database, 'id = ?', before.id)
  const { valueFrom, textTypeFrom, valueFromAsStrings, valueFromIsDone } = earlier
  return [
    leadNotification(database, before, {
      activityId: activity.id,
      activityUUID: activity.uuid,
      activityChangedData: {
        [key]: { ...changes[key], valueFrom, textTypeFrom, valueFromAsStrings, valueFromIsDone },
      },
      listEntryDisplayString: activity.listEntryDisplayString,
      updated_at: now,
    }),
  ]
}

/**
 * Lets the notice of the files before tell of these too. It goes when they were taken out again. Nothing where there is
 * none, or somebody else has changed them since.
 */
export function continueNotice(
  { database, now }: Consequence,
  receiver: User,
  activity: Activity,
): ResourceChange[] | undefined {
  const change = filesChangeOf(activity.changedData)
  const before = change && findContinued(database, receiver, activity)
  if (!before) return undefined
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
