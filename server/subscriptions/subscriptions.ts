/** Who follows what. Following gives no right: whether somebody may hear of an activity is asked each time. */
import { groupBy } from 'es-toolkit'
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { Subscription } from '#contract/subscriptions'
import type { User } from '#contract/users'
import { compileStoredFilter } from '#shared/filters/stored-filter'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import type { ListEntryChange } from '../activities/entries'
import { findAside } from '../aside'
import { columnOfAllId, table } from '../core/table'
import { showAsItStood } from '../entries/as-it-stood'
import { findVisibleList } from '../entries/visible-list'
import type { Database } from '../runtime'
import { readTagAssignments } from '../tags/tags'

export const subscriptions = table<Subscription>('subscriptions')

export type SubscriptionTarget = Pick<Subscription, 'listId'> & Partial<Pick<Subscription, 'filterId' | 'listEntryId'>>
type SystemWrite = { database: Database; now: string }
type SubscriptionResult<Result> = { result: Result; changes: ResourceChange[] }

export const findSubscription = (
  database: Database,
  userId: number,
  { listId, filterId = null, listEntryId = null }: SubscriptionTarget,
): Subscription | undefined =>
  subscriptions.findAll(
    database,
    'userId = ? AND listId = ? AND listEntryId IS ? AND filterId IS ?',
    userId,
    listId,
    listEntryId,
    filterId,
  )[0]

export function follow(
  { database, now }: SystemWrite,
  userId: number,
  followed: SubscriptionTarget,
): SubscriptionResult<Subscription> {
  const present = findSubscription(database, userId, followed)
  if (present) return { result: present, changes: [] }
  const after = subscriptions.add(database, { filterId: null, listEntryId: null, ...followed, userId, created_at: now })
  return { result: after, changes: [{ resource: 'SUBSCRIPTION', after }] }
}

export function unfollow(
  database: Database,
  userId: number,
  followed: SubscriptionTarget,
): SubscriptionResult<Subscription | undefined> {
  const before = findSubscription(database, userId, followed)
  if (before) database.prepare('DELETE FROM subscriptions WHERE id = ?').run(before.id)
  return { result: before, changes: before ? [{ resource: 'SUBSCRIPTION', before }] : [] }
}

/** In milliseconds. Whoever presses the bell by mistake presses it again. */
const slipTime = 60_000

/** By themselves: they no longer want to hear of the entry, also where they have spoken there or made it. */
export function unfollowForGood(
  { database, now }: SystemWrite,
  userId: number,
  followed: SubscriptionTarget,
): SubscriptionResult<Subscription | undefined> {
  const since = findSubscription(database, userId, followed)?.created_at
  if (followed.listEntryId && since && Date.parse(since) < Date.parse(now) - slipTime)
    database
      .prepare('INSERT OR REPLACE INTO unfollowedEntries (listEntryId, userId, unfollowed_at) VALUES (?, ?, ?)')
      .run(followed.listEntryId, userId, now)
  return unfollow(database, userId, followed)
}

/** Who has stopped following the entry, and when. */
export function findUnfollowed(database: Database, listEntryId: number): ReadonlyMap<number, string> {
  const rows = database
    .prepare('SELECT userId, unfollowed_at FROM unfollowedEntries WHERE listEntryId = ?')
    .all(listEntryId) as { userId: number; unfollowed_at: string }[]
  return new Map(rows.map(({ userId, unfollowed_at }) => [userId, unfollowed_at]))
}

export const followWhenAssigned = (
  writing: SystemWrite,
  { id, settings }: User,
  { listId, listEntryId }: Pick<Activity, 'listId' | 'listEntryId'>,
): ResourceChange[] =>
  settings?.createEntrySubscriptionWhenAssigned === false
    ? []
    : follow(writing, id, { listId: listId as number, listEntryId }).changes

/** A saved filter that is not archived, and this person's own or there for all. */
export function findFilter(
  database: Database,
  userId: number,
  listId: number,
  allId: number | string,
): { id: number; name: string; filterTree: string } | undefined {
  const mine = 'listId = ?1 AND deprecated_at IS NULL AND (isPublic OR userId = ?2)'
  return database
    .prepare(`SELECT id, name, filterTree FROM listFilters WHERE ${mine} AND ${columnOfAllId(allId)} = ?3`)
    .get(listId, userId, allId)
}

/** Entries that match before or after a change, as this person sees them. */
function isInFilter(
  database: Database,
  { userId, listId, filterId }: Subscription,
  activity: Activity,
  changes: readonly ListEntryChange[] | undefined,
): boolean {
  const user = readAccount(database, userId)
  const filter = findFilter(database, userId, listId, filterId as number)
  const sight = user && filter && findVisibleList({ database, caller: { user } }, listId)
  if (!sight) return false
  const context = {
    listElementsByUuid: sight.elementsByUuid,
    currentUser: user,
    userTagAssignments: readTagAssignments(database, userId, listId),
  }
  const matches = compileStoredFilter(JSON.parse(filter.filterTree), context)
  const entries = changes?.flatMap(({ before, after }) => [before, after]) ?? [
    sight.list.get(activity.listEntryUUID ?? ''),
  ]
  return entries.some(
    (entry: ListEntry | undefined) => entry && sight.knows(entry) && matches(showAsItStood(sight, entry)),
  )
}

/** `changes`: those of entries that the activity tells of. */
export function findFollowers(database: Database, activity: Activity, changes?: readonly ListEntryChange[]): number[] {
  if (!activity.listId) return []
  const entryIds = changes?.flatMap(({ after }) => after?.id ?? []) ?? [activity.listEntryId]
  const where =
    'listId = ? AND listEntryId IS NULL UNION ALL SELECT * FROM subscriptions WHERE listEntryId IN (SELECT value FROM json_each(?))'
  const found = subscriptions.findAll(database, where, activity.listId, JSON.stringify(entryIds))
  const isMeant = (each: Subscription) => isInFilter(database, each, activity, changes)
  return Object.values(groupBy(found, ({ userId }) => userId)).flatMap(ofOne => {
    const { userId, listId } = ofOne[0] as Subscription
    const aside = { about: 'Filters that follow a list', whose: `${userId} ${listId}`, changes: changes?.length ?? 1 }
    const isFollower =
      ofOne.some(({ filterId }) => filterId === null) || findAside(aside, () => ofOne.some(isMeant), false)
    return isFollower ? userId : []
  })
}
