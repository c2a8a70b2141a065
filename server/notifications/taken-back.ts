/**
 * Whoever assigns the wrong person, takes the wrong one off, or adds entries by mistake, sets it right at once. Those
 * who have not read of the slip by then hear neither of it nor of its end.
 */
import { difference, uniqBy, xor } from 'es-toolkit'
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { Notification } from '#contract/notifications'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import type { ResourceChange } from '../action'
import type { ListEntryChange } from '../activities/entries'
import { findActivities } from '../activities/records'
import type { Consequence } from '../consequences'
import type { Database } from '../runtime'
import { findSubscription, unfollow } from '../subscriptions/subscriptions'
import { timeToRead } from './mails'
import { findNotifications, removeNotifications } from './records'

const { CREATED_AT, UPDATED_AT } = activityTypes.TYPE

/** Of more entries at once their histories don't tell. */
const maxEntries = 200

interface TakenBack {
  changes: ResourceChange[]
  /** Whether the person is to hear nothing of it: of one entry, or of any. */
  isUnheard(userId: number, listEntryId?: number | null): boolean
}

const toggledIn = ({ changedData }: Activity): unknown[] => {
  const { persons } = (changedData ?? {}) as { persons?: { valueFrom?: unknown[]; valueTo?: unknown[] } }
  return xor(persons?.valueFrom ?? [], persons?.valueTo ?? [])
}

/**
 * Whoever hears of one that is back as of a new one, out of these people: it was archived right after it was added, when
 * they heard nothing of either.
 */
export function findUnaware(
  database: Database,
  { before, after }: Pick<ListEntryChange, 'before' | 'after'>,
  userIds: readonly number[],
): readonly number[] {
  const archivedAt = before?.deprecated_at
  if (!archivedAt || !after || after.deprecated_at || !userIds.length) return []
  if (Date.parse(archivedAt) - Date.parse(before.created_at ?? '') > timeToRead) return []
  const told = findNotifications(
    database,
    'listEntryId = ? AND notificationType = ?',
    ...[after.id as number, notificationTypes.PERSON_ADDED],
  )
  return difference(
    userIds,
    told.map(({ receiverId }) => receiverId as number),
  )
}

/** `fields`: those of the change that hold people. */
export function takeBackAssignments(
  { database, now, user }: Consequence,
  fields: readonly ListElement[],
  entries: readonly ListEntryChange[],
): TakenBack {
  const changes: ResourceChange[] = []
  const unheard = new Set<string>()
  const since = new Date(Date.parse(now) - timeToRead).toISOString()

  /** Behind the first of very many one notice tells how many there were. It goes with the last of them. */
  function remove(outdated: readonly Notification[]): ResourceChange[] {
    const removeOne = ({ id }: Notification) => removeNotifications(database, 'id = ?', id)
    const removed = outdated.flatMap(removeOne)
    const causes = uniqBy(outdated, ({ receiverId, activityId }) => `${receiverId} ${activityId}`)
    const left = causes.flatMap(({ receiverId, activityId }) => {
      const ofSame = 'receiverId = ? AND activityId = ? AND isRead = 0'
      const others = activityId ? findNotifications(database, ofSame, receiverId as number, activityId) : []
      return others.every(({ listEntryId }) => !listEntryId) ? others : []
    })
    return [...removed, ...left.flatMap(removeOne)]
  }

  function takeBack(userId: number, { id, listId }: ListEntry, { id: elementId }: ListElement, at: string): void {
    const listEntryId = id as number
    const about = 'receiverId = ? AND listEntryId = ? AND elementId = ? AND created_at = ?'
    const told = findNotifications(database, about, userId, listEntryId, elementId, at)
    const followed = { listId, listEntryId }
    const isFollowedSince = findSubscription(database, userId, followed)?.created_at === at
    const hasRead = told.some(({ isRead }) => isRead)
    if (!hasRead) {
      const since = 'receiverId = ? AND listEntryId = ? AND notificationType = ? AND created_at >= ?'
      const news = isFollowedSince
        ? findNotifications(database, since, userId, listEntryId, notificationTypes.SUBSCRIPTION, at)
        : []
      unheard.add(`${userId}`).add(`${userId} ${listEntryId}`)
      const outdated = [...told, ...news.filter(({ isRead }) => !isRead)]
      changes.push(...remove(outdated))
    }
    // Of many entries at once each is told of after this, to those who still follow it.
    if (isFollowedSince && !(hasRead && entries.length > 1))
      changes.push(...unfollow(database, userId, followed).changes)
  }

  // Above all an import that is undone.
  const isMadeAndGone = ({ before, after }: ListEntryChange) =>
    !before?.deprecated_at &&
    Boolean(after?.deprecated_at) &&
    !after?.movedTo &&
    after?.created_by === user?.id &&
    (after?.created_at ?? '') >= since
  if (user && entries.length && entries.every(isMadeAndGone)) {
    const told = entries.flatMap(({ after }) => findNotifications(database, 'listEntryId = ?', after?.id as number))
    const assigned = entries.flatMap(({ after }) => fields.flatMap(({ uuid }) => after?.[`${uuid}_persons`] ?? []))
    const readers = told.filter(({ isRead }) => isRead).map(({ receiverId }) => receiverId as number)
    const unaware = new Set(difference(assigned, readers))
    const outdated = told.filter(({ receiverId }) => unaware.has(receiverId as number))
    return {
      changes: remove(outdated),
      isUnheard: userId => unaware.has(userId),
    }
  }

  for (const { before, after } of user && entries.length <= maxEntries ? entries : []) {
    for (const field of before && after ? fields : []) {
      const key = `${field.uuid}_persons` as const
      const toggled = xor(before?.[key] ?? [], after?.[key] ?? [])
      if (!toggled.length) continue
      const recent = findActivities(
        database,
        `listEntryId = ? AND (type = ? OR elementId = ? AND type = ?) AND (userId = ? OR userId IS NULL)
          AND created_at >= ? AND created_at < ? ORDER BY id`,
        ...[after?.id as number, CREATED_AT, field.id, UPDATED_AT, user?.id as number, since, now],
      ).filter(({ userId, originProvider }) => userId || originProvider === originProviders.automation.id)
      const creation = recent.find(({ type }) => type === CREATED_AT)
      for (const userId of toggled) {
        const updates = recent.filter(activity => toggledIn(activity).includes(userId))
        // A copy, or one date of a series, begins with the people of the first: to give it to others is no second news.
        const isFromCreation = (before?.[key] ?? []).includes(userId) === (updates.length % 2 === 0)
        const slips = creation && isFromCreation ? [creation, ...updates] : updates
        // What an automation did is a slip of whoever sets it right. After an even number all is as it was: this is news.
        if (slips.length % 2) takeBack(userId, after as ListEntry, field, slips.at(-1)?.created_at as string)
      }
    }
  }
  return {
    changes,
    isUnheard: (userId, listEntryId) => unheard.has(listEntryId ? `${userId} ${listEntryId}` : `${userId}`),
  }
}
