/**
 * Pages of activities, as `pageOf` makes them on a device; the last word of each chat; and what changed since a device
 * last asked.
 */
import { keyBy, uniq } from 'es-toolkit'
import type { Activity, ActivityPage, LatestActivities } from '#contract/activities'
import { checked } from '#contract/check'
import { type BodyOf, integer, string } from '#contract/define'
import type { Watermark } from '#contract/synchronization'
import {
  type ChatLevel,
  deletionTypes,
  type FeedQuestion,
  levelsOf,
  parentUuidsOf,
  placePage,
} from '#shared/activities/feed'
import { withListsInWorkspaces } from '#shared/activities/latest'
import { activityModes, activityTypes } from '#shared/constants/data-model/activities'
import { type WhereClause, whereActivityChatFilter } from '#shared/filters/chat-activities'
import { listTarget, type ReadContext, workspaceTarget } from '../rights/rights'
import type { Database } from '../runtime'
import { hidesActionsIn } from './hidden-modes'
import { type ActivityPlaces, type ActivityReadScope, openActivityReadScope } from './read-scope'
import { findActivities, type StoredActivity } from './records'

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
const find = (database: Database, where: WhereClause, rest = '', ...more: WhereClause['values']) =>
  findActivities(database, `${textOf(where)} ${rest}`, ...where.values, ...more)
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
  let where = and(
    withFilter(seen, question.filter, level),
    'created_in IN (SELECT value FROM json_each(?))',
    JSON.stringify(levelsOf(question)),
  )
  if (question.includeDeprecatedActivities === false) where = and(where, 'deprecated_at IS NULL')
  return question.query ? and(where, 'holdsText(searchText, ?)', question.query.toLowerCase()) : where
}

function readPage(
  database: Database,
  { show }: ActivityReadScope,
  where: WhereClause,
  question: FeedQuestion,
): ActivityPage {
  const { start, length } = placePage(question, uuid => {
    const [target] = find(database, and(where, 'uuid = ?', uuid))
    return target
      ? count(
          database,
          and(
            where,
            '(happened_at, id) > (?, ?)',
            target.origin_created_at ?? (target.created_at as string),
            target.id,
          ),
        )
      : -1
  })
  const activities = find(
    database,
    where,
    'ORDER BY happened_at DESC, id DESC LIMIT ? OFFSET ?',
    Math.min(length, maxPageLength),
    start,
  ).map(show)
  const total = count(database, where)
  const page = { activities, thereAreMoreResults: total > start + activities.length, total, skipped: start }
  if (!question.includeParentActivities) return page
  const parents = find(
    database,
    and(where, 'uuid IN (SELECT value FROM json_each(?))', JSON.stringify(parentUuidsOf(activities))),
  )
  return { ...page, parentActivitiesByUuid: keyBy(parents.map(show), ({ uuid }) => uuid) }
}

export function readFeed(
  from: ReadContext,
  places: ActivityPlaces,
  question: FeedQuestion,
  level: ChatLevel,
  isWithoutActions = false,
): ActivityPage {
  const sight = openActivityReadScope(from)
  const allSeen = sight.whereSeen(places)
  const seen = isWithoutActions ? withoutActions(allSeen, question.filter) : allSeen
  return readPage(from.database, sight, withQuestion(seen, question, level), question)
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
): ActivityPage {
  const where = and(narrowed ?? { conditions: [], values: [] }, 'organizationId = ?', organizationId)
  return readPage(from.database, openActivityReadScope(from), withFilter(where, question.filter, null), question)
}

type OnePlace = { listIds: [number] } | { workspaceIds: [number] }
const levelOf = (place: OnePlace) => ('listIds' in place ? CREATED_IN.LIST : CREATED_IN.WORKSPACE)
/** What the copy of a list or workspace holds. */
const whereKept = (sight: ActivityReadScope, place: OnePlace, filter: number | undefined) =>
  withQuestion(sight.whereSeen(place), { filter }, levelOf(place))

/** `listIdsIn`: the lists of a workspace that the caller sees. */
export function readLatest(
  from: ReadContext,
  body: BodyOf<'POST latest-activities'>,
  listIdsIn: (workspaceId: number) => number[],
): LatestActivities {
  const sight = openActivityReadScope(from)
  const findLatest = (place: OnePlace): Activity | null => {
    const [latest] = find(
      from.database,
      whereKept(sight, place, body.filter),
      'ORDER BY created_at DESC, id DESC LIMIT 1',
    )
    return latest ? sight.show(latest) : null
  }
  const workspaceIds = uniq((body.workspaceIds ?? []) as number[])
  const listIds = uniq([...((body.listIds ?? []) as number[]), ...workspaceIds.flatMap(listIdsIn)])
  return withListsInWorkspaces({
    listIds,
    byList: Object.fromEntries(listIds.map(id => [id, findLatest({ listIds: [id] })])),
    byWorkspace: Object.fromEntries(workspaceIds.map(id => [id, findLatest({ workspaceIds: [id] })])),
    byListAndEntry: {},
  })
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

export function readChangedActivities(
  from: ReadContext,
  place: OnePlace,
  body: BodyOf<'POST lists/:listAllId/activities/sync'>,
) {
  const { database } = from
  const { filter, limit = 5000, watermark, excludeDeprecatedBefore = '' } = body
  const sight = openActivityReadScope(from)
  const time = timeOfChange(sight, place)
  const mark = watermark ? checked(watermark, { id: integer, updated_at: string }) : { id: 0, updated_at: '' }
  const kept = whereKept(sight, place, filter)
  const told = isCopyWithoutActions(database, place) ? withoutActions(kept, filter) : kept
  const since = and(told, `(${time}, id) > (?, ?)`, mark.updated_at, mark.id)
  const where = and(since, '(deprecated_at IS NULL OR deprecated_at >= ?)', excludeDeprecatedBefore)
  const activities = find(
    database,
    where,
    `ORDER BY ${time}, id LIMIT ?`,
    Math.min(placePage({ limit }, () => 0).length, maxPageLength),
  )
  const markOf = ({ id }: StoredActivity) =>
    database.prepare(`SELECT id, ${time} AS updated_at FROM activities WHERE id = ?`).get(id) as unknown as Watermark
  const last = activities.at(-1)
  return { activities: activities.map(sight.show), nextWatermark: last ? markOf(last) : null }
}

/** For a device that shows a list without keeping a copy. Null where more than `most` have changed. */
export function readRecentActivities(
  from: ReadContext,
  listId: number,
  since: string,
  most: number,
): Activity[] | null {
  const { activities } = readChangedActivities(
    from,
    { listIds: [listId] },
    { watermark: { id: 0, updated_at: since }, limit: most + 1 },
  )
  return activities.length > most ? null : activities
}
