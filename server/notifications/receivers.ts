/**
 * Who is told of an activity, and as what. Nobody is told twice, of what they did themselves, or of what they do not
 * see.
 */
import { difference, memoize, pick, union } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { findReaction } from '#shared/activities/comments'
import { isComment } from '#shared/activities/feed'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import { type NotificationType, notificationTypes } from '#shared/constants/data-model/notifications'
import { workspaceResourceTypes } from '#shared/constants/data-model/resources'
import { typeNameOf } from '#shared/entries/rules'
import { parseMentionUsernames, usernameToMentionAllUsers } from '#shared/formats/usernames'
import { findAccessOf, findReached } from '../accesses/records'
import { findRestrictedAccesses } from '../accesses/restricted'
import { findByName, readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import type { ListEntryChange } from '../activities/entries'
import { type ActivityChange, aboutEntry, findActivity, placeOf } from '../activities/records'
import { openActivitySight } from '../activities/sight'
import type { Consequence } from '../consequences'
import { heldLists } from '../entries/held-lists'
import { findAwaiting } from '../entries/waiting'
import { findRecord } from '../lists/records'
import { findUserIds, findUserIdsAround } from '../rights/rights'
import type { Database } from '../runtime'
import { findFollowers, findUnfollowed, followWhenAssigned } from '../subscriptions/subscriptions'
import { continueNotice, continueValue, dropTakenBack, joinAssignment, leaveSetBack } from './continued'
import { seesNotification } from './inbox'
import { timeToRead } from './mails'
import {
  addNotification,
  changeNotification,
  findNotifications,
  type NewNotification,
  removeNotifications,
} from './records'
import { findUnaware, takeBackAssignments } from './taken-back'

const { TYPE, CREATED_IN } = activityTypes
const {
  MENTION,
  REACTION,
  PERSON_ADDED,
  SUBSCRIPTION,
  LIST_SHARE,
  WORKSPACE_SHARE,
  PRIVATE_CHAT,
  GROUP_CHAT,
  MEETING_STARTED,
} = notificationTypes
/**
 * Of one change of many entries a person hears so often that they were assigned, or what became of those in their sight.
 * One more notice then tells of all together: else whoever was given 36 tasks would think that they are these 20.
 */
const maxPerChange = 20

export interface NotificationCause {
  change: ActivityChange
  entries?: readonly ListEntryChange[] | undefined
  /** One of many at once: only whoever sees a part of the entries is told of it, and not of all together. */
  isPart?: boolean | undefined
}
/** A person, and what tells their notification from the others about this activity. */
type Candidate = readonly [userId: number, notification: NewNotification]
const all = (userIds: readonly number[], notificationType: NotificationType): Candidate[] =>
  userIds.map(userId => [userId, { notificationType }])

const findPeople = (database: Database, activity: Activity) => findUserIds(database, placeOf(activity))

/**
 * Many type a first name and choose nobody: a comment shows "@Ben" as a mention, also where his user name is "ben-kurz".
 * Of two with the same first name neither is meant for certain.
 */
function findMeant(database: Database, name: string, people: readonly number[]): number | undefined {
  const userId = findByName(database, name)
  if (userId && people.includes(userId)) return userId
  const namesakes = people.filter(id => {
    const [firstName] = readAccount(database, id)?.fullname?.trim().split(/\s/) ?? []
    return firstName?.toLowerCase() === name
  })
  return namesakes.length === 1 ? namesakes[0] : userId
}

/** In a comment that is edited only those who were not named before. */
function findMentioned(database: Database, { before, after }: ActivityChange): Candidate[] {
  const [former = [], present = []] = [before, after].map(comment =>
    parseMentionUsernames(comment?.message?.toLowerCase() ?? ''),
  )
  const names = difference(present, former)
  if (!names.length) return []
  const people = findPeople(database, after)
  const userIds = names.includes(usernameToMentionAllUsers)
    ? people
    : names.flatMap(name => findMeant(database, name, people) ?? [])
  return all(userIds, MENTION)
}

/** Whoever has no account asks, too. What an automation writes is for who follows the entry. */
const ofGuests: readonly string[] = [originProviders.public.id, originProviders.passwordAccess.id]

/**
 * Many people write their answer as a comment of its own. So it is for all who have spoken there, and the first word for
 * whoever made the entry. Whoever has stopped following it since wants to hear no more.
 */
function findOthersInTalk(database: Database, comment: Activity): readonly number[] {
  const { id, userId, originProvider = '', listId, listEntryId, listEntryUUID } = comment
  const isOfPerson = userId || ofGuests.includes(originProvider as string)
  if (!isOfPerson || !id || !listId || !listEntryId || !listEntryUUID) return []
  const unfollowed = findUnfollowed(database, listEntryId)
  const spoken = database
    .prepare(
      `SELECT userId, MAX(happened_at) AS at FROM activities
        WHERE listEntryId = ? AND type = ? AND id < ? AND userId <> ? AND deprecated_at IS NULL GROUP BY userId`,
    )
    .all(listEntryId, TYPE.COMMENT, id, userId ?? 0) as { userId: number; at: string }[]
  const present = spoken.filter(each => (unfollowed.get(each.userId) ?? '') < each.at)
  if (present.length) return present.map(each => each.userId)
  const entry = heldLists(database).open(listId).get(listEntryUUID)
  // The answers to a form have no maker with an account: there, whoever made the list waits for them.
  const maker = entry && (entry.created_by ?? findRecord(database, 'lists', listId)?.created_by)
  return maker && !unfollowed.has(maker) ? [maker] : []
}

/**
 * Whoever is answered hears of it, whether they follow the entry or not. So do the others there: an answer that begins in
 * the inbox quotes one of them.
 */
function findAnswered(database: Database, comment: Activity): Candidate[] {
  const { parentUUID, listId, workspaceId } = comment
  const parent = parentUUID ? findActivity(database, parentUUID) : undefined
  const isHere = parent && (listId ? parent.listId === listId : !parent.listId && parent.workspaceId === workspaceId)
  const answered = isHere && parent.userId ? [parent.userId] : []
  return all(union(answered, findOthersInTalk(database, comment)), SUBSCRIPTION)
}

function findReactedTo({ before, after }: ActivityChange): Candidate[] {
  const added = after.reactions?.find(reaction => before && !findReaction(before, reaction))
  if (!added || !after.userId) return []
  const reaction = { senderId: added.userId, provider: null, activityType: TYPE.REACTION, activityMessage: added.emoji }
  return [[after.userId, { notificationType: REACTION, ...reaction }]]
}

/** Whoever takes their reaction back has said nothing. */
function removeTakenBack(database: Database, { before, after }: ActivityChange): ResourceChange[] {
  const takenBack = (before?.reactions ?? []).filter(reaction => !findReaction(after, reaction))
  return takenBack.flatMap(({ userId, emoji }) =>
    findNotifications(
      database,
      'activityId = ? AND notificationType = ? AND senderId = ?',
      after.id as number,
      REACTION,
      userId,
    )
      .filter(({ activityMessage }) => activityMessage === emoji)
      .flatMap(({ id }) => removeNotifications(database, 'id = ?', id)),
  )
}

/** The fields by which the activity may have assigned people, or taken them off. */
function findFieldsOfPeople(
  database: Database,
  { change: { after: activity }, entries = [] }: NotificationCause,
): ListElement[] {
  const isAboutPeople =
    activity.isBulk ||
    activity.type === TYPE.CREATED_AT ||
    activity.type === TYPE.DEPRECATED_AT ||
    activity.type === TYPE.RESTORED_AT ||
    (activity.changedData && 'persons' in activity.changedData)
  if (!isAboutPeople || !entries.length) return []
  const { elements } = heldLists(database).open(activity.listId as number)
  return elements.filter(
    element => typeNameOf(element) === 'Persons' && element.id === (activity.elementId ?? element.id),
  )
}

/** Whoever was assigned to an entry before it moved here has heard of that. */
function findBrought(
  database: Database,
  { before, after }: Pick<ListEntryChange, 'before' | 'after'>,
): readonly number[] {
  const { listId, uuid } = (before ? {} : (after?.originData ?? {})) as Partial<ListEntry>
  if (typeof listId !== 'number' || typeof uuid !== 'string') return []
  const source = heldLists(database).open(listId).get(uuid)
  if (source?.movedTo?.uuid !== after?.uuid) return []
  return Object.entries(source ?? {}).flatMap(([key, value]) => (key.endsWith('_persons') ? (value as number[]) : []))
}

function findNewlyAssigned(
  database: Database,
  change: Pick<ListEntryChange, 'before' | 'after'>,
  { uuid }: ListElement,
): readonly number[] {
  const present = change.after?.[`${uuid}_persons`] ?? []
  const known = [...(change.before?.[`${uuid}_persons`] ?? []), ...findBrought(database, change)]
  return union(difference(present, known), findUnaware(database, change, present))
}

function findAssigned(database: Database, happening: NotificationCause): Candidate[] {
  const { entries = [] } = happening
  return findFieldsOfPeople(database, happening).flatMap(element =>
    entries.flatMap(change =>
      findNewlyAssigned(database, change, element).map((userId): Candidate => {
        const { id: elementId, name: elementName } = element
        const entry = pick(aboutEntry(change.after as ListEntry), entryKeys)
        return [
          userId,
          { notificationType: PERSON_ADDED, elementId, elementName, ...entry, activityBulk_rowcount: null },
        ]
      }),
    ),
  )
}

const shareTypes: readonly number[] = [
  TYPE.ADDED_USER_TO_LIST,
  TYPE.ADDED_GROUP_TO_LIST,
  TYPE.ADDED_USER_TO_WORKSPACE,
  TYPE.ADDED_GROUP_TO_WORKSPACE,
]

function findAddressed(database: Database, happening: NotificationCause): Candidate[] {
  const { change } = happening
  const { before, after: activity } = change
  const { type, listId, workspaceType, changedData } = activity
  if (before) return isComment(activity) ? [...findMentioned(database, change), ...findReactedTo(change)] : []
  const { user, group, ended } = (changedData ?? {}) as {
    user?: { id: number }
    group?: { id: number }
    ended?: boolean
  }
  if (shareTypes.includes(type)) {
    // Of a private chat people hear with its first word.
    const reached =
      workspaceType === PRIVATE_CHAT ? [] : [...findReached(database, [{ userId: user?.id, groupId: group?.id }])]
    const place = placeOf(activity)
    // Whoever takes a list over, or is to do less in it from now on, mostly knew it before as a member of its folder.
    const around = new Set(findUserIdsAround(database, place))
    // Their group changes nothing for the owner, and for others who have a role of their own here.
    const isNewTo = (userId: number) => (group ? !findAccessOf(database, place, userId) : !around.has(userId))
    return all(reached.filter(isNewTo), listId ? LIST_SHARE : WORKSPACE_SHARE)
  }
  if (type === TYPE.MEETING) return ended ? [] : all(findPeople(database, activity), MEETING_STARTED)
  if (!isComment(activity)) return findAssigned(database, happening)
  return [...findMentioned(database, change), ...findReaders(database, activity)]
}

function findReaders(database: Database, comment: Activity): Candidate[] {
  const chatType = findChatType(comment)
  return chatType ? all(findPeople(database, comment), chatType) : findAnswered(database, comment)
}

/** Whoever an edit no longer names hears of the comment as the others do, or not at all. */
function withdrawMentions(database: Database, change: ActivityChange): ResourceChange[] {
  const { before, after } = change
  if (!before || before.message === after.message || !isComment(after)) return []
  const told = findNotifications(database, 'activityId = ? AND notificationType = ? AND isRead = 0', after.id, MENTION)
  const namedIds = told.length
    ? findMentioned(database, { ...change, before: undefined }).map(([userId]) => userId)
    : []
  const outdated = told.filter(({ receiverId }) => !namedIds.includes(receiverId as number))
  if (!outdated.length) return []
  const others = new Map([...all(findFollowers(database, after), SUBSCRIPTION), ...findReaders(database, after)])
  return outdated.flatMap(notification => {
    const other = others.get(notification.receiverId as number)
    return other
      ? changeNotification(database, notification, { notificationType: other.notificationType })
      : removeNotifications(database, 'id = ?', notification.id)
  })
}

/** The chats of lists and documents are group chats of their members. Comments on entries are for who follows those. */
function findChatType({ created_in, workspaceType }: Activity): NotificationType | undefined {
  if (created_in === CREATED_IN.LIST) return GROUP_CHAT
  if (created_in !== CREATED_IN.WORKSPACE) return undefined
  if (workspaceType === workspaceResourceTypes.DOCUMENT || workspaceType === workspaceResourceTypes.FOLDER)
    return GROUP_CHAT
  return ([PRIVATE_CHAT, GROUP_CHAT] as const).find(each => each === workspaceType)
}

const entryKeys = ['listEntryId', 'listEntryUUID', 'listEntryShortId', 'listEntryDisplayString'] as const
const placeKeys = [
  'workspaceId',
  'workspaceShortId',
  'workspaceName',
  'workspaceType',
  'listId',
  'listShortId',
  'listName',
  'listType',
] as const

const reportOf = (activity: Activity): Partial<NewNotification> => ({
  ...pick(activity, [...placeKeys, ...entryKeys, 'elementId', 'elementName', 'elementData']),
  senderId: activity.userId,
  provider: activity.originProvider,
  activityOriginData: activity.originData,
  activityId: activity.id,
  activityUUID: activity.uuid,
  activityType: activity.type,
  activityCreated_in: activity.created_in,
  activityBulk_rowcount: activity.bulk_rowcount,
})

/** Whoever has not read it yet is to read what it says now. */
function renewQuotes({ database, now }: Consequence, { before, after }: ActivityChange): ResourceChange[] {
  if (!before || before.message === after.message) return []
  return findNotifications(database, 'activityId = ? AND isRead = 0', after.id).map(notification =>
    changeNotification(database, notification, { updated_at: now }),
  )
}

/** Whoever is taken off a place and added again, or added by themselves and with a group, reads of it once. */
function removeFormerShare(database: Database, userId: number, notification: NewNotification): ResourceChange[] {
  const { notificationType, listId = null, workspaceId = null } = notification
  if (notificationType !== LIST_SHARE && notificationType !== WORKSPACE_SHARE) return []
  return findNotifications(
    database,
    'receiverId = ? AND notificationType = ? AND listId IS ? AND workspaceId IS ? AND isRead = 0',
    ...([userId, notificationType, listId, workspaceId] as number[]),
  ).flatMap(({ id }) => removeNotifications(database, 'id = ?', id))
}

/** What somebody opens again is waited for again: that nothing holds up the others any more is no longer true. */
function withdrawReleases(database: Database, { listId, listEntryUUID, changedData }: Activity): ResourceChange[] {
  const { categories } = (changedData ?? {}) as { categories?: ValueChange }
  if (!categories?.valueFromIsDone || !listId || !listEntryUUID) return []
  const where = `listEntryId = ? AND activityType = ${TYPE.ALL_DEPENDENCIES_ARE_DONE} AND isRead = 0`
  return findAwaiting(heldLists(database).open(listId), new Set([listEntryUUID])).flatMap(({ id }) =>
    removeNotifications(database, where, id as number),
  )
}

const changeOfPeople = ({ changedData }: Activity) => (changedData as { persons?: ValueChange } | null)?.persons

/** Whoever had something to do there is to know that it is theirs no more, however many entries changed with it. */
function isTakenOff(activity: Activity, userId: number): boolean {
  const persons = changeOfPeople(activity)
  const [from, to] = [persons?.valueFrom, persons?.valueTo].map(ids => (ids ?? []) as number[])
  return Boolean(from?.includes(userId) && !to?.includes(userId))
}

/** An automation changes one entry after the other, however many somebody has given it at once. */
function hasHeardEnough({ database, now }: Consequence, userId: number, { provider, ...given }: NewNotification) {
  const { notificationType, listId } = given
  const isOneOfMany = notificationType === PERSON_ADDED || notificationType === SUBSCRIPTION
  if (provider !== originProviders.automation.id || !isOneOfMany || !listId) return false
  const recent = findNotifications(
    database,
    'receiverId = ? AND listId = ? AND notificationType IN (?, ?) AND senderId IS NULL AND created_at > ? LIMIT ?',
    ...[userId, listId, PERSON_ADDED, SUBSCRIPTION, new Date(Date.parse(now) - timeToRead).toISOString(), maxPerChange],
  )
  return recent.length >= maxPerChange
}

/**
 * Whoever sees only what they are assigned to no longer sees an entry that they are taken off. Else they would wait for a
 * day that is no longer theirs: they hear of this alone, with the title that they knew.
 */
function reportOwnEnd(
  { change: { after: activity }, entries = [] }: NotificationCause,
  receiverId: number,
  sight: ReturnType<typeof openActivitySight>,
) {
  const persons = changeOfPeople(activity)
  const before = entries.find(({ after }) => after?.id === activity.listEntryId)?.before
  const hasSeen = before && sight.reachOf(before.listId)?.someEntries?.sees(before)
  if (!hasSeen || !isTakenOff(activity, receiverId)) return undefined
  const place = ((persons?.valueFrom ?? []) as number[]).indexOf(receiverId)
  const valueFromAsStrings = persons?.valueFromAsStrings?.slice(place, place + 1)
  return {
    receiverId,
    activityChangedData: { persons: { valueFrom: [receiverId], valueTo: [], valueFromAsStrings } },
    listEntryDisplayString: before.displayString,
  }
}

export function notifyOf(consequence: Consequence, happenings: readonly NotificationCause[]): ResourceChange[] {
  const { database } = consequence
  const open = memoize((userId: number) => {
    const user = readAccount(database, userId)
    return user && !user.deprecated_at ? { user, sight: openActivitySight({ database, caller: { user } }) } : undefined
  })

  /** Nothing where they see nothing of it. */
  function reportTo(
    { user, sight }: NonNullable<ReturnType<typeof open>>,
    happening: NotificationCause,
    report: NewNotification,
  ): NewNotification | undefined {
    if (seesNotification(sight, report)) return report
    const ofEnd = reportOwnEnd(happening, user.id as number, sight)
    return ofEnd && seesNotification(sight, { ...report, ...ofEnd }) ? { ...report, ...ofEnd } : undefined
  }

  const parts = happenings.filter(({ isPart }) => isPart)
  /** Each of these entries was theirs, and is no more: that is told of one by one. */
  function hearsOfParts({ entries = [] }: NotificationCause, userId: number): boolean {
    const own = parts.filter(({ change }) => isTakenOff(change.after, userId))
    return own.length > 0 && own.length === entries.length && own.length <= maxPerChange
  }

  function notify(happening: NotificationCause): ResourceChange[] {
    const { before, after: activity } = happening.change
    if (!activity.listId && !activity.workspaceId) return []
    if (activity.deprecated_at) return removeNotifications(database, 'activityId = ?', activity.id)
    const changes = [
      ...removeTakenBack(database, happening.change),
      ...withdrawMentions(database, happening.change),
      ...renewQuotes(consequence, happening.change),
      ...(before ? [] : withdrawReleases(database, activity)),
    ]
    const counts = new Map<number, number>()
    const followers = before ? [] : findFollowers(database, activity, happening.entries)
    const takenBack = takeBackAssignments(consequence, findFieldsOfPeople(database, happening), happening.entries ?? [])
    changes.push(...takenBack.changes)
    for (const [userId, own] of [...findAddressed(database, happening), ...all(followers, SUBSCRIPTION)]) {
      const receiver = open(userId)
      const notification = receiver && reportTo(receiver, happening, { ...reportOf(activity), ...own })
      const count = counts.get(userId) ?? 0
      if (!receiver || !notification) continue
      const isAssigned = own.notificationType === PERSON_ADDED
      if (takenBack.isUnheard(userId, own.listEntryId)) continue
      if (activity.isBulk && own.notificationType === SUBSCRIPTION && hearsOfParts(happening, userId)) continue
      if (isAssigned) changes.push(...followWhenAssigned(consequence, receiver.user, notification))
      const most = isAssigned && activity.isBulk ? maxPerChange : 0
      if (userId === notification.senderId || count > most) continue
      const ofAll = { ...reportOf(activity), notificationType: SUBSCRIPTION }
      const isRest = most > 0 && count === most
      if (isRest && !seesNotification(receiver.sight, ofAll)) continue
      if (hasHeardEnough(consequence, userId, notification)) continue
      counts.set(userId, count + 1)
      const continued =
        own.notificationType === SUBSCRIPTION
          ? (continueNotice(consequence, receiver.user, activity) ??
            continueValue(consequence, receiver.user, activity) ??
            dropTakenBack(consequence, receiver.user, activity) ??
            leaveSetBack(consequence, receiver.user, activity) ??
            joinAssignment(consequence, receiver.user, activity))
          : undefined
      if (continued) changes.push(...continued)
      else
        changes.push(
          ...removeFormerShare(database, userId, notification),
          addNotification(consequence, receiver.user, isRest ? ofAll : notification),
        )
    }
    return changes
  }

  const countsOfParts = new Map<number, number>()
  function notifyOfPart(happening: NotificationCause): ResourceChange[] {
    const activity = happening.change.after
    const listId = activity.listId as number
    if (!changeOfPeople(activity) && !findRestrictedAccesses(database, listId).length) return []
    // They are told of that already.
    const assignedUserIds = findAssigned(database, happening).map(([userId]) => userId)
    const followerIds = findFollowers(database, activity, happening.entries)
    return difference(followerIds, assignedUserIds).flatMap(userId => {
      const receiver = open(userId)
      const count = countsOfParts.get(userId) ?? 0
      const isMeant = isTakenOff(activity, userId) || receiver?.sight.reachOf(listId)?.someEntries
      if (!receiver || userId === activity.userId || !isMeant || count >= maxPerChange) return []
      const notification = reportTo(receiver, happening, { ...reportOf(activity), notificationType: SUBSCRIPTION })
      if (!notification) return []
      countsOfParts.set(userId, count + 1)
      return addNotification(consequence, receiver.user, notification)
    })
  }
  return happenings.flatMap(happening => (happening.isPart ? notifyOfPart(happening) : notify(happening)))
}
