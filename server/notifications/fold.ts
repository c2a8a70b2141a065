/**
 * Decides what one person reads of an event in their notifications, by what they have been told before: a slip that is set
 * right before they have read of it is no news, and what is written on is one. It reads nothing but its arguments. Who
 * hears of an event at all, and as what, is settled before, in `receivers.ts`.
 */
import { isEqual } from 'es-toolkit'
import type { Activity, Reaction, ValueChange } from '#contract/activities'
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { getNotificationTriggerTypeId } from '#shared/activities/notifications'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import { type NotificationType, notificationTypes } from '#shared/constants/data-model/notifications'
import { isNotifiedBy } from '#shared/settings/settings'
import { timeToRead } from './mails'
import type { NewNotification } from './records'

const { ALL_DEPENDENCIES_ARE_DONE, BULK_COUNT, COMMENT, DEPRECATED_AT, RESTORED_AT, UPDATED_AT } = activityTypes.TYPE
const { LIST_SHARE, MENTION, PERSON_ADDED, REACTION, SUBSCRIPTION, WORKSPACE_SHARE } = notificationTypes

/** In milliseconds: how long what somebody has been told stays open. */
export const spans = {
  /** What is set right by then is no news. Its mail goes out afterwards. */
  takenBack: timeToRead,
  /**
   * By then the next change of the same value continues the notice. What is typed is put right later; a stage is chosen,
   * and says something of its own, unless a card passes it on its way. So does a person.
   */
  continued: { text: timeToRead, number: timeToRead, link: timeToRead, files: timeToRead, categories: 10_000 },
  /** Whoever has the entry open reads of each file while the others still come. */
  uploading: 30_000,
}

/**
 * Of one change of many entries a person hears so often that they were assigned, or what became of those in their sight.
 * One more notice then tells of all together: else whoever was given 36 tasks would think that they are these 20. So often
 * they also hear of an automation, which changes one entry after the other.
 */
export const maxPerChange = 20

/** Somebody was assigned or taken off, and the event sets that right at once. */
export interface Slip {
  listEntryId: number
  elementId: number
  at: string
  /** By being assigned they began to follow the entry. */
  isFollowedSince: boolean
}

/** An event, as it concerns one person. */
export type NoticeEvent =
  | { type: 'comment deleted' }
  | {
      type: 'comment edited'
      now: string
      receiver: Pick<User, 'id'>
      hasNewText: boolean
      reactionsTakenBack: readonly Pick<Reaction, 'userId' | 'emoji'>[]
      /** As what they hear of the comment now, if at all. */
      heardAs: NotificationType | undefined
      news: readonly NewNotification[]
    }
  /** What an entry of theirs has waited for is open again. */
  | { type: 'reopened' }
  | Happened

export interface Happened {
  type: 'happened'
  now: string
  receiver: Pick<User, 'id' | 'settings'>
  activity: Activity
  /** What it would say to them, the weightiest first. */
  news: readonly NewNotification[]
  /** Tells of all entries together, behind the first ones. */
  ofAll?: NewNotification | undefined
  /** Of each of the entries they hear by itself. */
  isToldInParts?: boolean
  slips?: readonly Slip[]
  /** Entries that were added by mistake, some of them for this person, and are gone now. */
  goneIds?: ReadonlySet<number> | undefined
  /** Of a change of one value, the one before it. */
  formerChange?: Activity | undefined
  isUndo?: boolean
}

export type NoticeStep =
  | { type: 'new'; notice: NewNotification }
  | { type: 'extend'; notice: Notification; values: Partial<Notification> }
  | { type: 'drop'; notice: Notification }

const add = (notice: NewNotification): NoticeStep => ({ type: 'new', notice })
const extend = (notice: Notification, values: Partial<Notification>): NoticeStep => ({ type: 'extend', notice, values })
const drop = (notice: Notification): NoticeStep => ({ type: 'drop', notice })

const isWithin = (time: string | undefined, span: number, now: string) =>
  Date.parse(time ?? '') >= Date.parse(now) - span
/** They have not read it, and no mail has told them of it. */
const isFresh = ({ isRead, created_at }: Notification, now: string) =>
  !isRead && isWithin(created_at, spans.takenBack, now)

/** Nobody hears of what they did themselves. */
const isOfOthers = ({ senderId }: NewNotification, { receiver }: Pick<Happened, 'receiver'>) => senderId !== receiver.id

/** `known`: what the person has been told of the same subject, the oldest first. No step: they hear nothing of it. */
export function fold(known: readonly Notification[], event: NoticeEvent): NoticeStep[] {
  switch (event.type) {
    case 'comment deleted':
      return known.map(drop)
    case 'reopened':
      return known.filter(each => each.activityType === ALL_DEPENDENCIES_ARE_DONE && !each.isRead).map(drop)
    case 'comment edited':
      return [
        ...known.flatMap(notice => rewrite(notice, event)),
        ...event.news
          .filter(notice => isOfOthers(notice, event))
          .slice(0, 1)
          .map(add),
      ]
    case 'happened': {
      const outdated = findOutdated(known, event)
      return [...outdated.map(drop), ...tell(known, event)]
    }
  }
}

/** Whoever has not read of a comment yet is to read what it says now; and nothing where it no longer speaks to them. */
function rewrite(notice: Notification, event: NoticeEvent & { type: 'comment edited' }): NoticeStep[] {
  const { notificationType, senderId, activityMessage } = notice
  const isOf = ({ userId, emoji }: Pick<Reaction, 'userId' | 'emoji'>) =>
    userId === senderId && emoji === activityMessage
  if (notificationType === REACTION && event.reactionsTakenBack.some(isOf)) return [drop(notice)]
  if (!event.hasNewText || notice.isRead) return []
  const values = { updated_at: event.now }
  if (notificationType !== MENTION) return [extend(notice, values)]
  return event.heardAs ? [extend(notice, { ...values, notificationType: event.heardAs })] : [drop(notice)]
}

const isOfSlip = ({ listEntryId, elementId, created_at }: Notification, slip: Slip) =>
  listEntryId === slip.listEntryId && elementId === slip.elementId && created_at === slip.at

/** Whoever has read of a slip is to hear of its end, too. */
export const hasReadOf = (known: readonly Notification[], slip: Slip): boolean =>
  known.some(notice => notice.isRead && isOfSlip(notice, slip))

const hasReadOfGone = (known: readonly Notification[], goneIds: ReadonlySet<number>) =>
  known.some(({ isRead, listEntryId }) => isRead && listEntryId && goneIds.has(listEntryId))

/** Whether it sets right what they never read of. */
export function isUnheard(
  known: readonly Notification[],
  { slips = [], goneIds }: Pick<Happened, 'slips' | 'goneIds'>,
  { listEntryId }: Partial<Notification>,
): boolean {
  if (goneIds) return !hasReadOfGone(known, goneIds)
  return slips.some(slip => (!listEntryId || slip.listEntryId === listEntryId) && !hasReadOf(known, slip))
}

/** What they were told of a slip, and only because of it. What people said to them stays: the entry may come back. */
function findOutdated(known: readonly Notification[], { slips = [], goneIds }: Happened): Notification[] {
  const unread = known.filter(({ isRead }) => !isRead)
  const isOfGone = ({ listEntryId, notificationType, activityType }: Notification) =>
    listEntryId &&
    goneIds?.has(listEntryId) &&
    (notificationType === PERSON_ADDED || (notificationType === SUBSCRIPTION && activityType !== COMMENT))
  const isFollowed = (notice: Notification, slip: Slip) =>
    slip.isFollowedSince &&
    notice.notificationType === SUBSCRIPTION &&
    notice.listEntryId === slip.listEntryId &&
    (notice.created_at ?? '') >= slip.at
  const unheard = slips.filter(slip => !hasReadOf(known, slip))
  const outdated = unread.filter(notice =>
    goneIds
      ? isOfGone(notice) && !hasReadOfGone(known, goneIds)
      : unheard.some(slip => isOfSlip(notice, slip) || isFollowed(notice, slip)),
  )
  // Behind the first of very many one notice tells how many there were. It goes with the last of them.
  const causes = new Set(outdated.map(({ activityId }) => activityId))
  const left = unread.filter(notice => causes.has(notice.activityId) && !outdated.includes(notice))
  const hasOthers = (activityId: unknown) => left.some(each => each.activityId === activityId && each.listEntryId)
  return [...outdated, ...left.filter(({ activityId }) => activityId && !hasOthers(activityId))]
}

function tell(known: readonly Notification[], event: Happened): NoticeStep[] {
  const { activity, isToldInParts } = event
  const news = event.news.filter(
    notice =>
      isOfOthers(notice, event) &&
      !isUnheard(known, event, notice) &&
      !(isToldInParts && notice.notificationType === SUBSCRIPTION),
  )
  const [first] = news
  if (!first) return []
  if (first.notificationType === SUBSCRIPTION) {
    const continued = changeAgain(known, event) ?? setBack(known, event) ?? changeNewTask(known, event)
    if (continued) return continued
  }
  // Nobody is told twice of the same, but for each entry that is theirs now.
  const isOfMany = activity.isBulk && first.notificationType === PERSON_ADDED
  const ofEach = isOfMany ? news.filter(({ notificationType }) => notificationType === PERSON_ADDED) : [first]
  const ofRest = ofEach.length > maxPerChange && event.ofAll ? [event.ofAll] : []
  const told = [...ofEach.slice(0, maxPerChange), ...ofRest].slice(0, findRoom(known, event, first))
  return [...findFormerShares(known, first).map(drop), ...told.map(add)]
}

/** How much more they are to hear of an automation for now. */
function findRoom(
  known: readonly Notification[],
  { now }: Happened,
  { provider, notificationType, listId }: NewNotification,
): number {
  const isOneOfMany = (type: NotificationType) => type === PERSON_ADDED || type === SUBSCRIPTION
  if (provider !== originProviders.automation.id || !isOneOfMany(notificationType) || !listId) return maxPerChange + 1
  const recent = known.filter(
    notice =>
      notice.listId === listId &&
      !notice.senderId &&
      isOneOfMany(notice.notificationType) &&
      isWithin(notice.created_at, spans.takenBack, now),
  )
  return Math.max(0, maxPerChange - recent.length)
}

/** Whoever is taken off a place and added again, or added by themselves and with a group, reads of it once. */
function findFormerShares(known: readonly Notification[], { notificationType, listId, workspaceId }: NewNotification) {
  if (notificationType !== LIST_SHARE && notificationType !== WORKSPACE_SHARE) return []
  const place = [notificationType, listId ?? null, workspaceId ?? null]
  return known.filter(
    each => !each.isRead && isEqual([each.notificationType, each.listId ?? null, each.workspaceId ?? null], place),
  )
}

const valuesOf = (changedData: object | null | undefined) => (changedData ?? {}) as Record<string, ValueChange>

/** Whether the later change leaves the value as it was before the earlier one. */
const isReturn = (earlier: ValueChange | undefined, later: ValueChange | undefined) =>
  isEqual(earlier?.valueTo, later?.valueFrom) && isEqual(earlier?.valueFrom, later?.valueTo)

/**
 * The same person goes on with what they did to the entry: a title is put right, a card passes columns, files come one by
 * one. One notice tells of all, and none where everything is as it was.
 */
function changeAgain(known: readonly Notification[], { activity, now, receiver }: Happened): NoticeStep[] | undefined {
  const { type, listEntryId, userId } = activity
  if (!listEntryId || !userId || (type !== UPDATED_AT && type !== RESTORED_AT)) return undefined
  const before = known.findLast(
    each =>
      each.notificationType === SUBSCRIPTION &&
      each.listEntryId === listEntryId &&
      (each.elementId ?? null) === (activity.elementId ?? null) &&
      each.activityType === (type === RESTORED_AT ? DEPRECATED_AT : type),
  )
  if (!before || before.deprecated_at || before.senderId !== userId) return undefined
  if (type === RESTORED_AT) return isFresh(before, now) ? [drop(before)] : undefined

  const [[key, change] = []] = Object.entries(valuesOf(activity.changedData))
  const earlier = key ? valuesOf(before.activityChangedData)[key] : undefined
  if (!key || !change || !earlier || !isEqual(earlier.valueTo, change.valueFrom)) return undefined
  const span = spans.continued[key as keyof typeof spans.continued] ?? 0
  // Once its mail was due, one that was read would bring none any more.
  const isUploading =
    key === 'files' &&
    (before.isRead
      ? isWithin(before.updated_at, spans.uploading, now) && isWithin(before.created_at, spans.takenBack, now)
      : isWithin(before.updated_at, span, now))
  if (isReturn(earlier, change)) return isUploading || isFresh(before, now) ? [drop(before)] : undefined
  if (!isUploading && (before.isRead || !isWithin(before.created_at, span, now))) return undefined
  const { valueFrom, textTypeFrom, valueFromAsStrings, valueFromIsDone } = earlier
  const isNew = isNotifiedBy(receiver.settings, getNotificationTriggerTypeId(before), 'notification')
  return [
    extend(before, {
      activityId: activity.id,
      activityUUID: activity.uuid,
      activityChangedData: { [key]: { ...change, valueFrom, textTypeFrom, valueFromAsStrings, valueFromIsDone } },
      listEntryDisplayString: activity.listEntryDisplayString,
      updated_at: now,
      ...(before.isRead && { isRead: false, isNew }),
    }),
  ]
}

/**
 * Of a change of many entries one notice tells. Who has not read it yet hears nothing of each that is set back: an undo
 * does so one by one.
 */
function setBack(known: readonly Notification[], event: Happened): NoticeStep[] | undefined {
  const { activity, formerChange: former, isUndo, now } = event
  const { elementId, userId } = activity
  const [[key = ''] = []] = Object.entries(valuesOf(activity.changedData))
  const isSetBack =
    former?.userId === userId && isReturn(valuesOf(former.changedData)[key], valuesOf(activity.changedData)[key])
  const isToldAlone = known.some(({ activityId }) => activityId && activityId === former?.id)
  const isOfMany = (notice: Notification) => {
    if (notice.activityType !== BULK_COUNT || notice.senderId !== userId || !isFresh(notice, now)) return false
    const isFormerOfMany = (former?.created_at ?? '') >= (notice.created_at ?? '')
    // Of very many at once the history of each says nothing.
    return isFormerOfMany ? isSetBack && !isToldAlone : isUndo && notice.elementId === elementId
  }
  return known.some(isOfMany) ? [] : undefined
}

/**
 * Whoever gives a task away goes on writing it: the day, the notes, further people. Who has not read yet that it is theirs
 * finds all of it there, under its present name: a copy gets its own after it was given. A stage that changes says something
 * of its own.
 */
function changeNewTask(known: readonly Notification[], { activity, now }: Happened): NoticeStep[] | undefined {
  const { type, listEntryId, userId, changedData, listEntryDisplayString } = activity
  const stagesBefore = valuesOf(changedData).categories?.valueFrom as unknown[] | null | undefined
  if (type !== UPDATED_AT || !listEntryId || !userId || stagesBefore?.length) return undefined
  const given = known.find(
    each =>
      each.notificationType === PERSON_ADDED &&
      each.listEntryId === listEntryId &&
      each.senderId === userId &&
      isFresh(each, now),
  )
  if (!given) return undefined
  const isCalledSo = given.listEntryDisplayString === listEntryDisplayString
  return isCalledSo ? [] : [extend(given, { listEntryDisplayString, updated_at: now })]
}
