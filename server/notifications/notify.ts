/**
 * Tells people of activities: finds out who hears of one (`receivers.ts`) and what they have been told before, and carries
 * out what `fold.ts` makes of both.
 */
import { groupBy, memoize, union } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import { baseOf } from '#contract/base'
import type { ActionObject } from '#contract/define'
import type { Notification } from '#contract/notifications'
import { findReaction } from '#shared/activities/comments'
import { activityTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { findRestrictedAccesses } from '../accesses/restricted'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { openActivityReadScope } from '../activities/read-scope'
import { findActivities, findActivity } from '../activities/records'
import type { Consequence } from '../consequences'
import { heldLists } from '../entries/held-lists'
import { findAwaiting } from '../entries/waiting'
import { findFollowers, followWhenAssigned, unfollow } from '../subscriptions/subscriptions'
import { fold, type Happened, hasReadOf, isUnheard, maxPerChange, type NoticeStep, spans } from './fold'
import { seesNotification } from './inbox'
import {
  all,
  type Candidate,
  changeOfPeople,
  findAddressed,
  findAssigned,
  findFieldsOfPeople,
  findHearers,
  isShare,
  isTakenOff,
  type NotificationCause,
  reportOf,
  reportOwnEnd,
} from './receivers'
import {
  addNotification,
  changeNotification,
  findNotifications,
  type NewNotification,
  removeNotifications,
} from './records'
import { findSlips, isSoonGone, maxWithHistory } from './slips'

const { ALL_DEPENDENCIES_ARE_DONE, BULK_COUNT, UPDATED_AT } = activityTypes.TYPE
const { LIST_SHARE, PERSON_ADDED, SUBSCRIPTION, WORKSPACE_SHARE } = notificationTypes

const byReceiver = (notifications: readonly Notification[]) => groupBy(notifications, each => each.receiverId as number)

/**
 * What people have been told that a change of entries can touch: of these entries, and lately of many at once, of others
 * that are theirs, and by automations. Of these entries also long ago that they are theirs: one may come back from the
 * archive.
 */
function findKnown(
  { database, now }: Consequence,
  { change: { after: activity }, entries = [] }: NotificationCause,
): Notification[] {
  const { listId, listEntryId, elementId, originProvider } = activity
  if (!listId || !(entries.length || originProvider)) return []
  const ids = entries.filter(each => entries.length <= maxWithHistory || isSoonGone(each)).map(({ after }) => after?.id)
  const since = new Date(Date.parse(now) - spans.takenBack).toISOString()
  const found = findNotifications(
    database,
    `listId = ? AND created_at >= ?
      AND (notificationType = '${PERSON_ADDED}' OR notificationType = '${SUBSCRIPTION}' AND (listEntryId IS NULL OR senderId IS NULL))
      OR listEntryId IN (SELECT value FROM json_each(?)) AND (updated_at >= ? OR notificationType = '${PERSON_ADDED}')
      ORDER BY id`,
    ...[listId, since, JSON.stringify(ids), since],
  )
  const readChange = memoize((activityId: number) => findActivity(database, activityId)?.changedData)
  return found.map(each =>
    each.activityId && !each.activityChangedData && each.listEntryId === listEntryId && each.elementId === elementId
      ? { ...each, activityChangedData: readChange(each.activityId) ?? null }
      : each,
  )
}

/** What somebody opens again is waited for again: that nothing holds up the others any more is no longer true. */
function findReleases({ database }: Consequence, { listId, listEntryUUID, changedData }: Activity): Notification[] {
  const { categories } = (changedData ?? {}) as { categories?: ValueChange }
  if (!categories?.valueFromIsDone || !listId || !listEntryUUID) return []
  const waiting = findAwaiting(heldLists(database).open(listId), new Set([listEntryUUID]))
  return findNotifications(
    database,
    `listEntryId IN (SELECT value FROM json_each(?)) AND activityType = ${ALL_DEPENDENCIES_ARE_DONE}`,
    JSON.stringify(waiting.map(({ id }) => id)),
  )
}

/** What tells a change that sets back one of many from others. */
function findFormer(
  { database, changes, causeOf }: Consequence,
  { id = 0, type, listEntryId, elementId, userId }: Activity,
  known: readonly Notification[],
): Pick<Happened, 'formerChange' | 'isUndo'> {
  if (type !== UPDATED_AT || !listEntryId || !elementId || !userId) return {}
  if (!known.some(({ activityType }) => activityType === BULK_COUNT)) return {}
  const [formerChange] = findActivities(
    database,
    'listEntryId = ? AND elementId = ? AND type = ? AND id < ? ORDER BY id DESC LIMIT 1',
    ...[listEntryId, elementId, UPDATED_AT, id],
  )
  const change = changes.find(({ resource, after }) => resource === 'LIST_ENTRY' && after?.id === listEntryId)
  const cause = change && causeOf(change)
  const isUndo =
    cause?.action === 'UPDATE_LIST_ENTRY' &&
    baseOf((cause as ActionObject<'UPDATE_LIST_ENTRY'>).payload).undoes === 'step'
  return { formerChange, isUndo }
}

export function notifyOf(consequence: Consequence, happenings: readonly NotificationCause[]): ResourceChange[] {
  const { database, now } = consequence
  const open = memoize((userId: number) => {
    const user = readAccount(database, userId)
    return user && !user.deprecated_at
      ? { user, sight: openActivityReadScope({ database, caller: { user } }) }
      : undefined
  })

  /** Nothing where they see nothing of it. */
  function reportTo(userId: number, happening: NotificationCause, own: NewNotification): NewNotification | undefined {
    const receiver = open(userId)
    if (!receiver) return undefined
    const report = { ...reportOf(happening.change.after), ...own }
    if (seesNotification(receiver.sight, report)) return report
    const ofEnd = reportOwnEnd(happening, userId, receiver.sight)
    return ofEnd && seesNotification(receiver.sight, { ...report, ...ofEnd }) ? { ...report, ...ofEnd } : undefined
  }

  /** By receiver, the weightiest first. */
  function findNews(happening: NotificationCause, candidates: readonly Candidate[]): Record<number, NewNotification[]> {
    const news: Record<number, NewNotification[]> = {}
    for (const [userId, values] of candidates) {
      const notice = reportTo(userId, happening, values)
      if (!notice) continue
      const others = news[userId] ?? []
      news[userId] = others
      others.push(notice)
    }
    return news
  }

  const carryOut = (steps: readonly NoticeStep[], receiverId = 0): ResourceChange[] =>
    steps.flatMap(step => {
      if (step.type === 'drop') return removeNotifications(database, 'id = ?', step.notice.id)
      if (step.type === 'extend') return changeNotification(database, step.notice, step.values)
      const receiver = open(receiverId)
      return receiver ? addNotification(consequence, receiver.user, step.notice) : []
    })

  function notifyOfEdit(happening: NotificationCause & { change: { before?: Activity } }): ResourceChange[] {
    const { before, after } = happening.change
    const known = findNotifications(database, 'activityId = ? ORDER BY id', after.id)
    if (after.deprecated_at) return carryOut(fold(known, { type: 'comment deleted' }))
    const hasNewText = before?.message !== after.message
    const hearers = hasNewText ? findHearers(database, happening.change) : undefined
    const reactionsTakenBack = (before?.reactions ?? []).filter(reaction => !findReaction(after, reaction))
    const told = byReceiver(known)
    const news = findNews(happening, findAddressed(database, happening, known))
    return union(Object.keys(told), Object.keys(news))
      .map(Number)
      .flatMap(userId =>
        carryOut(
          fold(told[userId] ?? [], {
            type: 'comment edited',
            now,
            receiver: { id: userId },
            hasNewText,
            reactionsTakenBack,
            heardAs: hearers?.get(userId),
            news: news[userId] ?? [],
          }),
          userId,
        ),
      )
  }

  const parts = happenings.filter(({ isPart }) => isPart)
  /** Each of these entries was theirs, and is no more: that is told of one by one. */
  function hearsOfParts({ entries = [] }: NotificationCause, userId: number): boolean {
    const own = parts.filter(({ change }) => isTakenOff(change.after, userId))
    return own.length > 0 && own.length === entries.length && own.length <= maxPerChange
  }

  function notify(happening: NotificationCause): ResourceChange[] {
    const { change, entries = [] } = happening
    const { after: activity } = change
    const changes = carryOut(fold(findReleases(consequence, activity), { type: 'reopened' }))
    const known = findKnown(consequence, happening)
    const followers = findFollowers(database, activity, happening.entries)
    const slips = findSlips(consequence, findFieldsOfPeople(database, happening), entries)
    const news = findNews(happening, [...findAddressed(database, happening, known), ...all(followers, SUBSCRIPTION)])
    const shares = isShare(activity)
      ? findNotifications(
          database,
          `receiverId IN (SELECT value FROM json_each(?)) AND notificationType IN ('${LIST_SHARE}', '${WORKSPACE_SHARE}')`,
          JSON.stringify(Object.keys(news).map(Number)),
        )
      : []
    const told = byReceiver([...known, ...shares])
    const former = findFormer(consequence, activity, known)

    for (const userId of union([...slips.keys()], Object.keys(news).map(Number))) {
      const receiver = open(userId)
      if (!receiver) continue
      const own = told[userId] ?? []
      const isOfMany = (news[userId]?.length ?? 0) > maxPerChange
      const ofAll = { ...reportOf(activity), notificationType: SUBSCRIPTION }
      const event: Happened = {
        type: 'happened',
        now,
        receiver: receiver.user,
        activity,
        news: news[userId] ?? [],
        ofAll: isOfMany && seesNotification(receiver.sight, ofAll) ? ofAll : undefined,
        isToldInParts: activity.isBulk && hearsOfParts(happening, userId),
        ...slips.get(userId),
        ...former,
      }
      // Of many entries at once each is told of after this, to those who still follow it.
      for (const slip of event.slips ?? [])
        if (slip.isFollowedSince && !(hasReadOf(own, slip) && entries.length > 1))
          changes.push(...unfollow(database, userId, { listId: activity.listId as number, ...slip }).changes)
      for (const notice of event.news)
        if (notice.notificationType === PERSON_ADDED && !isUnheard(own, event, notice))
          changes.push(...followWhenAssigned(consequence, receiver.user, notice))
      changes.push(...carryOut(fold(own, event), userId))
    }
    return changes
  }

  const countsOfParts = new Map<number, number>()
  function notifyOfPart(happening: NotificationCause): ResourceChange[] {
    const activity = happening.change.after
    const listId = activity.listId as number
    if (!changeOfPeople(activity) && !findRestrictedAccesses(database, listId).length) return []
    // They are told of that already.
    const known = happening.entries?.some(isSoonGone) ? findKnown(consequence, happening) : []
    const assigned = findAssigned(database, happening, known).map(([userId]) => userId)
    return findFollowers(database, activity, happening.entries).flatMap(userId => {
      const receiver = open(userId)
      const count = countsOfParts.get(userId) ?? 0
      const isMeant = isTakenOff(activity, userId) || receiver?.sight.reachOf(listId)?.someEntries
      if (!receiver || userId === activity.userId || assigned.includes(userId) || !isMeant || count >= maxPerChange)
        return []
      const notification = reportTo(userId, happening, { notificationType: SUBSCRIPTION })
      if (!notification) return []
      countsOfParts.set(userId, count + 1)
      return addNotification(consequence, receiver.user, notification)
    })
  }

  return happenings.flatMap(happening => {
    const { before, after } = happening.change
    if (!after.listId && !after.workspaceId) return []
    if (happening.isPart) return notifyOfPart(happening)
    return before ? notifyOfEdit(happening) : notify(happening)
  })
}
