/** Who hears of an activity, and as what. What becomes of it is decided in `fold.ts`. */
import { difference, pick, union } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { Notification } from '#contract/notifications'
import { findReaction } from '#shared/activities/comments'
import { isComment } from '#shared/activities/feed'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import { type NotificationType, notificationTypes } from '#shared/constants/data-model/notifications'
import { workspaceResourceTypes } from '#shared/constants/data-model/resources'
import { typeNameOf } from '#shared/entries/rules'
import { parseMentionUsernames, usernameToMentionAllUsers } from '#shared/formats/usernames'
import { findAccessOf, findReached } from '../accesses/records'
import { findByName, readAccount } from '../accounts/people'
import type { ListEntryChange } from '../activities/entries'
import type { openActivityReadScope } from '../activities/read-scope'
import { type ActivityChange, aboutEntry, findActivity, placeOf } from '../activities/records'
import { heldLists } from '../entries/held-lists'
import { findRecord } from '../lists/records'
import { findUserIds, findUserIdsAround } from '../rights/rights'
import type { Database } from '../runtime'
import { findFollowers, findUnfollowed } from '../subscriptions/subscriptions'
import type { NewNotification } from './records'
import { isSoonGone } from './slips'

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
export interface NotificationCause {
  change: ActivityChange
  entries?: readonly ListEntryChange[] | undefined
  /** One of many at once: only whoever sees a part of the entries is told of it, and not of all together. */
  isPart?: boolean | undefined
}
/** A person, and what tells their notification from the others about this activity. */
export type Candidate = readonly [userId: number, notification: NewNotification]
export const all = (userIds: readonly number[], notificationType: NotificationType): Candidate[] =>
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
function findMentioned(database: Database, { before, after }: Pick<ActivityChange, 'before' | 'after'>): Candidate[] {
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

/** The fields by which the activity may have assigned people, or taken them off. */
export function findFieldsOfPeople(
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

/**
 * Whoever hears of one that is back as of a new one, out of these people: it was archived right after it was added, when
 * they heard nothing of either.
 */
function findUnaware(
  change: Pick<ListEntryChange, 'before' | 'after'>,
  userIds: readonly number[],
  told: readonly Notification[],
): readonly number[] {
  const { before, after } = change
  if (!before?.deprecated_at || !after || after.deprecated_at || !isSoonGone(change)) return []
  const isOfAssignment = (each: Notification) => each.listEntryId === after.id && each.notificationType === PERSON_ADDED
  return difference(
    userIds,
    told.filter(isOfAssignment).map(({ receiverId }) => receiverId as number),
  )
}

function findNewlyAssigned(
  database: Database,
  change: Pick<ListEntryChange, 'before' | 'after'>,
  { uuid }: ListElement,
  told: readonly Notification[],
): readonly number[] {
  const present = change.after?.[`${uuid}_persons`] ?? []
  const former = [...(change.before?.[`${uuid}_persons`] ?? []), ...findBrought(database, change)]
  return union(difference(present, former), findUnaware(change, present, told))
}

/** `told`: what people have been told of these entries. */
export function findAssigned(
  database: Database,
  happening: NotificationCause,
  told: readonly Notification[],
): Candidate[] {
  const { entries = [] } = happening
  return findFieldsOfPeople(database, happening).flatMap(element =>
    entries.flatMap(change =>
      findNewlyAssigned(database, change, element, told).map((userId): Candidate => {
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

export const isShare = ({ type }: Activity): boolean => shareTypes.includes(type)

export function findAddressed(
  database: Database,
  happening: NotificationCause,
  told: readonly Notification[],
): Candidate[] {
  const { change } = happening
  const { before, after: activity } = change
  const { type, listId, workspaceType, changedData } = activity
  if (before) return isComment(activity) ? [...findMentioned(database, change), ...findReactedTo(change)] : []
  const { user, group, ended } = (changedData ?? {}) as {
    user?: { id: number }
    group?: { id: number }
    ended?: boolean
  }
  if (isShare(activity)) {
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
  if (!isComment(activity)) return findAssigned(database, happening, told)
  return [...findMentioned(database, change), ...findReaders(database, activity)]
}

function findReaders(database: Database, comment: Activity): Candidate[] {
  const chatType = findChatType(comment)
  return chatType ? all(findPeople(database, comment), chatType) : findAnswered(database, comment)
}

/** As what each person hears of a comment as it is now. */
export const findHearers = (database: Database, { after }: ActivityChange): ReadonlyMap<number, NotificationType> =>
  new Map(
    [
      ...all(findFollowers(database, after), SUBSCRIPTION),
      ...findReaders(database, after),
      ...findMentioned(database, { after }),
    ].map(([userId, { notificationType }]) => [userId, notificationType]),
  )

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

export const reportOf = (activity: Activity): Partial<NewNotification> => ({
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

export const changeOfPeople = ({ changedData }: Activity) => (changedData as { persons?: ValueChange } | null)?.persons

/** Whoever had something to do there is to know that it is theirs no more, however many entries changed with it. */
export function isTakenOff(activity: Activity, userId: number): boolean {
  const persons = changeOfPeople(activity)
  const [from, to] = [persons?.valueFrom, persons?.valueTo].map(ids => (ids ?? []) as number[])
  return Boolean(from?.includes(userId) && !to?.includes(userId))
}

/**
 * Whoever sees only what they are assigned to no longer sees an entry that they are taken off. Else they would wait for a
 * day that is no longer theirs: they hear of this alone, with the title that they knew.
 */
export function reportOwnEnd(
  { change: { after: activity }, entries = [] }: NotificationCause,
  receiverId: number,
  sight: ReturnType<typeof openActivityReadScope>,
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
