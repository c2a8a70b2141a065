/**
 * Pages of activities, as `pageOf` makes them on a device; the last word of each chat; and what changed since a device
 * last asked.
 */
import { uniq } from 'es-toolkit'
import type { Activity, ActivityPage, LatestActivities } from '#contract/activities'
import { checked } from '#contract/check'
import { type AnswerOf, type BodyOf, integer, string } from '#contract/define'
import type { Watermark } from '#contract/synchronization'
import { type ChatLevel, deletionTypes, type FeedQuestion, levelsOf, placePage } from '#shared/activities/feed'
import { withListsInWorkspaces } from '#shared/activities/latest'
import { activityModes, activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { type WhereClause, whereActivityChatFilter } from '#shared/filters/chat-activities'
import { readSearchedText } from '#shared/search/searched-text'
import { idsOf } from '../accesses/records'
import { MadeInParts, type Sendable } from '../core/formats'
import { inPieces, type Work } from '../core/pieces'
import { listTarget, type ReadContext, workspaceTarget } from '../rights/rights'
import type { Database } from '../runtime'
import { hidesActionsIn } from './hidden-modes'
import { type ActivityPlaces, type ActivityReadScope, openActivityReadScope } from './read-scope'
import { findActivity, type StoredActivity } from './records'

const { TYPE, FILTER, CREATED_IN } = activityTypes
/** One answer never holds more. */
const maxPageLength = 10_000

export const and = (
  { conditions, values }: WhereClause,
  condition: string,
  ...more: WhereClause['values']
): WhereClause => ({
  conditions: [...conditions, condition],
  values: [...values, ...more],
})
const textOf = ({ conditions }: WhereClause) => conditions.join(' AND ')
const findIds = (database: Database, where: WhereClause, rest = '', ...more: WhereClause['values']) =>
  idsOf(database, `SELECT id FROM activities WHERE ${textOf(where)} ${rest}`, ...where.values, ...more)
const count = (database: Database, where: WhereClause) =>
  (
    database.prepare(`SELECT COUNT(*) AS count FROM activities WHERE ${textOf(where)}`).get(...where.values) as {
      count: number
    }
  ).count

/** Those of chats are few among many, and have an index of their own. */
function withFilter(where: WhereClause, filter: number | undefined, level: ChatLevel): WhereClause {
  if (filter === FILTER.COMMENTS) return and(where, `isChat = 1 AND type = ${TYPE.COMMENT}`)
  if (filter === FILTER.PRIVATE_CHAT) return and(where, `isChat = 1 AND type IN (${TYPE.COMMENT}, ${TYPE.MEETING})`)
  if (filter === FILTER.CHAT)
    return whereActivityChatFilter(and(where, 'isChat = 1'), { createdInForChatFilter: level })
  if (filter === FILTER.DELETED_AT) return and(where, `type IN (${deletionTypes.join()})`)
  return filter === FILTER.SYSTEM_MESSAGES ? and(where, `type != ${TYPE.COMMENT}`) : where
}

/** Chats are not what happened. */
const withoutActions = (where: WhereClause, filter: number | undefined) =>
  filter === FILTER.CHAT || filter === FILTER.PRIVATE_CHAT ? where : and(where, `type = ${TYPE.COMMENT}`)

function withQuestion(seen: WhereClause, question: FeedQuestion, level: ChatLevel): WhereClause {
  const where = and(
    withFilter(seen, question.filter, level),
    'created_in IN (SELECT value FROM json_each(?))',
    JSON.stringify(levelsOf(question)),
  )
  return question.includeDeprecatedActivities === false ? and(where, 'deprecated_at IS NULL') : where
}

/** Texts can be long, so others have their turn between them. */
function* search(database: Database, where: WhereClause, query: string): Generator<void, WhereClause> {
  const typed = query.toLowerCase()
  const read = database.prepare('SELECT searchText FROM activities WHERE id = ?')
  const found: number[] = []
  for (const id of findIds(database, and(where, 'searchText IS NOT NULL'))) {
    if (readSearchedText(read.get(id)?.searchText as string)(typed).includes(typed)) found.push(id)
    yield
  }
  return and(where, 'id IN (SELECT value FROM json_each(?))', JSON.stringify(found))
}

/** One after the other, while they go out: a page of long texts would fill the memory. */
function* readEach(
  database: Database,
  ids: readonly number[],
  show: (activity: StoredActivity) => Activity,
): Generator<Activity> {
  for (const id of ids) {
    const activity = findActivity(database, id)
    // Its entry was deleted meanwhile. Devices take a short page for the last one, so this one has to be asked for anew.
    if (!activity) throw new TavrikError('NOT_FOUND')
    yield show(activity)
  }
}

function readPage(
  database: Database,
  { show }: ActivityReadScope,
  where: WhereClause,
  question: FeedQuestion,
): Sendable<ActivityPage> {
  const { start, length } = placePage(question, uuid => {
    const [id] = findIds(database, and(where, 'uuid = ?', uuid))
    const isNewer = '(happened_at, id) > (SELECT happened_at, id FROM activities WHERE id = ?)'
    return id === undefined ? -1 : count(database, and(where, isNewer, id))
  })
  const ids = findIds(
    database,
    where,
    'ORDER BY happened_at DESC, id DESC LIMIT ? OFFSET ?',
    Math.min(length, maxPageLength),
    start,
  )
  const parentUuids = new Set<string>()
  const showNotingParent = (activity: StoredActivity) => {
    if (activity.parentUUID) parentUuids.add(activity.parentUUID)
    return show(activity)
  }
  function* readParents(): Generator<[string, Activity]> {
    const isParent = and(where, 'uuid IN (SELECT value FROM json_each(?))', JSON.stringify([...parentUuids]))
    for (const parent of readEach(database, findIds(database, isParent), show)) yield [parent.uuid, parent]
  }
  const total = count(database, where)
  return {
    thereAreMoreResults: total > start + ids.length,
    total,
    skipped: start,
    activities: new MadeInParts(readEach(database, ids, showNotingParent)),
    // They are known once the others have gone out.
    ...(question.includeParentActivities && { parentActivitiesByUuid: new MadeInParts(readParents(), 'record') }),
  }
}

export type FeedContext = ReadContext & { work: Work }
export async function readFeed(
  from: FeedContext,
  places: ActivityPlaces,
  question: FeedQuestion,
  level: ChatLevel,
  isWithoutActions = false,
): Promise<Sendable<ActivityPage>> {
  const { database, work } = from
  const sight = openActivityReadScope(from)
  const allSeen = sight.whereSeen(places)
  const seen = isWithoutActions ? withoutActions(allSeen, question.filter) : allSeen
  const where = withQuestion(seen, question, level)
  const found = question.query ? await inPieces(work, search(database, where, question.query)) : where
  return readPage(database, sight, found, question)
}

/**
 * Whether the caller may read them is checked before. `narrowed` asks for a part of them, such as the runs of one
 * automation.
 */
export function readOrganizationActivities(
  from: ReadContext,
  organizationId: number,
  question: FeedQuestion,
  narrowed?: WhereClause,
): Sendable<ActivityPage> {
  const where = and(narrowed ?? { conditions: [], values: [] }, 'organizationId = ?', organizationId)
  return readPage(from.database, openActivityReadScope(from), withFilter(where, question.filter, null), question)
}

type OnePlace = { listIds: [number] } | { workspaceIds: [number] }
const levelOf = (place: OnePlace) => ('listIds' in place ? CREATED_IN.LIST : CREATED_IN.WORKSPACE)
/** What the copy of a list or workspace holds. */
const whereKept = (sight: ActivityReadScope, place: OnePlace, filter: number | undefined) =>
  withQuestion(sight.whereSeen(place), { filter }, levelOf(place))

type LatestActivity = Pick<StoredActivity, 'id' | 'workspaceId' | 'created_at'>

/** `listIdsIn`: the lists of a workspace that the caller sees. */
export function readLatest(
  from: ReadContext,
  body: BodyOf<'POST latest-activities'>,
  listIdsIn: (workspaceId: number) => number[],
): Sendable<LatestActivities> {
  const sight = openActivityReadScope(from)
  const findLatest = (place: OnePlace) => {
    const where = whereKept(sight, place, body.filter)
    const find = from.database.prepare(
      `SELECT id, workspaceId, created_at FROM activities WHERE ${textOf(where)} ORDER BY created_at DESC, id DESC LIMIT 1`,
    )
    return (find.get(...where.values) ?? null) as LatestActivity | null
  }
  function* readAll(latest: Readonly<Record<number, LatestActivity | null>>): Generator<[string, Activity | null]> {
    for (const [id, found] of Object.entries(latest))
      yield [id, found && sight.show(findActivity(from.database, found.id) as StoredActivity)]
  }
  const workspaceIds = uniq((body.workspaceIds ?? []) as number[])
  const listIds = uniq([...((body.listIds ?? []) as number[]), ...workspaceIds.flatMap(listIdsIn)])
  const { byList, byWorkspace } = withListsInWorkspaces({
    listIds,
    byList: Object.fromEntries(listIds.map(id => [id, findLatest({ listIds: [id] })])),
    byWorkspace: Object.fromEntries(workspaceIds.map(id => [id, findLatest({ workspaceIds: [id] })])),
  })
  return {
    listIds,
    byList: new MadeInParts(readAll(byList), 'record'),
    byWorkspace: new MadeInParts(readAll(byWorkspace), 'record'),
    byListAndEntry: {},
  }
}

/** To somebody who sees only some entries, all that was said about one is new when it comes into their sight. */
const timeOfChange = (sight: ActivityReadScope, place: OnePlace) =>
  'listIds' in place && sight.reachOf(place.listIds[0])?.someEntries
    ? "MAX(updated_at, coalesce((SELECT updated_at FROM entries WHERE entries.id = listEntryId), ''))"
    : 'updated_at'

export function readActivityTimes(from: ReadContext, place: OnePlace) {
  const sight = openActivityReadScope(from)
  const seen = sight.whereSeen(place)
  const time = timeOfChange(sight, place)
  function findTime(filter: number): string | null {
    const where = withQuestion(seen, { filter }, levelOf(place))
    const row = from.database
      .prepare(`SELECT ${time} AS time FROM activities WHERE ${textOf(where)} ORDER BY 1 DESC LIMIT 1`)
      .get(...where.values)
    return (row as { time: string } | undefined)?.time ?? null
  }
  return {
    activities: findTime(FILTER.NONE),
    comments: findTime(FILTER.COMMENTS),
    chatActivities: findTime(FILTER.CHAT),
    privateChatActivities: findTime(FILTER.PRIVATE_CHAT),
  }
}

/** The copy of a list serves its own feed and those of its entries. */
const isCopyWithoutActions = (database: Database, place: OnePlace): boolean =>
  'listIds' in place
    ? [activityModes.LIST, activityModes.LIST_ENTRY].every(mode =>
        hidesActionsIn(database, listTarget(place.listIds[0]), mode),
      )
    : hidesActionsIn(database, workspaceTarget(place.workspaceIds[0]), activityModes.WORKSPACE)

function findChanged(
  from: ReadContext,
  place: OnePlace,
  { filter, limit = 5000, watermark, excludeDeprecatedBefore = '' }: BodyOf<'POST lists/:listAllId/activities/sync'>,
) {
  const { database } = from
  const sight = openActivityReadScope(from)
  const time = timeOfChange(sight, place)
  const mark = watermark ? checked(watermark, { id: integer, updated_at: string }) : { id: 0, updated_at: '' }
  const kept = whereKept(sight, place, filter)
  const told = isCopyWithoutActions(database, place) ? withoutActions(kept, filter) : kept
  const since = and(told, `(${time}, id) > (?, ?)`, mark.updated_at, mark.id)
  const where = and(since, '(deprecated_at IS NULL OR deprecated_at >= ?)', excludeDeprecatedBefore)
  const length = Math.min(placePage({ limit }, () => 0).length, maxPageLength)
  return { sight, time, ids: findIds(database, where, `ORDER BY ${time}, id LIMIT ?`, length) }
}

export function readChangedActivities(
  from: ReadContext,
  place: OnePlace,
  body: BodyOf<'POST lists/:listAllId/activities/sync'>,
): Sendable<AnswerOf<'POST lists/:listAllId/activities/sync'>> {
  const { database } = from
  const { sight, time, ids } = findChanged(from, place, body)
  const markOf = database.prepare(`SELECT id, ${time} AS updated_at FROM activities WHERE id = ?`)
  const last = ids.at(-1)
  return {
    activities: new MadeInParts(readEach(database, ids, sight.show)),
    nextWatermark: last === undefined ? null : (markOf.get(last) as unknown as Watermark),
  }
}

type RecentActivity = Pick<StoredActivity, 'id' | 'created_at' | 'deprecated_at'>
/** For a device that shows a list without keeping a copy. Null where more than `most` have changed. */
export function findRecentActivities(from: ReadContext, listId: number, since: string, most: number) {
  const { database } = from
  const watermark = { id: 0, updated_at: since }
  const { sight, ids } = findChanged(from, { listIds: [listId] }, { watermark, limit: most + 1 })
  if (ids.length > most) return null
  const find = database.prepare('SELECT id, created_at, deprecated_at FROM activities WHERE id = ?')
  return {
    found: ids.map(id => find.get(id) as unknown as RecentActivity),
    read: (some: readonly RecentActivity[]) =>
      readEach(
        database,
        some.map(({ id }) => id),
        sight.show,
      ),
  }
}
