/**
 * How activities lie in their table: what is asked for in columns, the rest as one text. Who did it is looked up when
 * they are read.
 */
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import { authorFieldsOf, type CommentChange } from '#shared/activities/comments'
import { passesFilter } from '#shared/activities/feed'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import { listOrWorkspaceIdOf } from '#shared/places/list-or-workspace'
import { createUUID } from '#shared/utils/random'
import { findUnlocked } from '../accounts/password-accesses'
import type { ResourceChange } from '../action'
import { remembered } from '../core/remembered'
import { columnOfAllId } from '../core/table'
import { type AccessTarget, listTarget, type WriteContext, workspaceTarget } from '../rights/rights'
import type { Database } from '../runtime'

declare module '../runtime' {
  interface Caller {
    /** What acts here, where no person does it themselves: an automation, the repeater. */
    origin?: { provider: string; data?: Activity['originData'] }
  }
}

const { CREATED_IN, FILTER } = activityTypes

export type StoredActivity = Activity & { id: number }
export type ActivityChange = ResourceChange & {
  resource: 'LIST_ACTIVITY' | 'WORKSPACE_ACTIVITY' | 'ORGANIZATION_ACTIVITY'
  after: StoredActivity
}
/** It names its list, or else its workspace or its organization. */
export type NewActivity = Pick<Activity, 'type' | 'created_in'> & Partial<Omit<Activity, 'id' | 'updated_at'>>

export const isActivityChange = (change: ResourceChange): change is ActivityChange =>
  change.resource.endsWith('_ACTIVITY') && change.after !== undefined

export function placeOf(activity: Pick<Activity, 'listId' | 'workspaceId'>): AccessTarget {
  const place = listOrWorkspaceIdOf(activity)
  return 'listId' in place ? listTarget(place.listId) : workspaceTarget(place.workspaceId)
}

export const changeOf = (after: StoredActivity, before?: Activity): ActivityChange => ({
  resource: after.listId ? 'LIST_ACTIVITY' : after.workspaceId ? 'WORKSPACE_ACTIVITY' : 'ORGANIZATION_ACTIVITY',
  before,
  after,
})

export const aboutEntry = ({ listId, id, uuid, shortId, displayString, deprecated_at }: ListEntry) => ({
  created_in: CREATED_IN.LIST_ENTRY,
  listId,
  listEntryId: id,
  listEntryUUID: uuid,
  listEntryShortId: shortId,
  listEntryDisplayString: displayString ?? null,
  listEntryDeprecated_at: deprecated_at ?? null,
})

const ofWorkspace =
  'workspaces.id AS workspaceId, workspaces.shortId AS workspaceShortId, workspaces.name AS workspaceName, workspaces.resourceType AS workspaceType'
const ofList = `SELECT lists.shortId AS listShortId, lists.name AS listName, lists.resourceType AS listType, ${ofWorkspace}
  FROM lists JOIN workspaces ON workspaces.id = workspaceId WHERE lists.id = ?`

const findNamesOfList = remembered(
  ['lists', 'workspaces'],
  (database, listId: number) => database.prepare(ofList).get(listId) as Partial<Activity> | undefined,
)

/** Nothing for a place that is gone. */
export function findNames(
  database: Database,
  { listId, workspaceId }: Pick<Activity, 'listId' | 'workspaceId'>,
): Partial<Activity> | undefined {
  if (listId) return findNamesOfList(database, listId)
  return workspaceId ? database.prepare(`SELECT ${ofWorkspace} FROM workspaces WHERE id = ?`).get(workspaceId) : {}
}

type Author = Pick<Activity, 'userId' | 'originProvider' | 'originData'>
/** Elsewhere than in the list whose password they gave, guests are strangers: its link is nobody's business there. */
function findAuthor({ database, caller }: WriteContext, listId: number | null | undefined): Author {
  const { user, origin } = caller
  if (origin) return { userId: null, originProvider: origin.provider, originData: origin.data }
  if (user) return { userId: user.id }
  const access = findUnlocked(database, caller)
  if (!access || access.resourceId !== listId) return { userId: null, originProvider: originProviders.public.id }
  return {
    userId: null,
    originProvider: originProviders.passwordAccess.id,
    originData: { accessName: access.providerData?.name },
  }
}

/**
 * One of many changes at once stands in the history of its entry alone, where another activity tells of them together.
 * It says so in the column that says of others whether they are about many entries.
 */
export const partOfBulk = 2
const insert = `INSERT INTO activities (uuid, type, created_in, organizationId, workspaceId, listId, listEntryId, elementId, userId, isBulk, isChat,
  searchText, content, happened_at, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`

/**
 * It begins with its time, so that new ones lie side by side in the index: a commit then writes one page of it, not one
 * each.
 */
function makeUuid(now: string): string {
  const time = Date.parse(now).toString(16).padStart(12, '0')
  return `${time.slice(0, 8)}-${time.slice(8)}-7${createUUID().slice(15)}`
}

/**
 * The caller is its author, unless it names one. Whoever adds one gives the change back: notifications and prompts
 * follow from it.
 */
export function addActivity(
  writing: WriteContext,
  given: NewActivity,
  names = findNames(writing.database, given),
  { isPart = false }: { isPart?: boolean | undefined } = {},
): ActivityChange {
  const { database, now, caller } = writing
  const author = given.originProvider
    ? { userId: null }
    : given.userId
      ? { userId: given.userId }
      : findAuthor(writing, given.listId)
  // Every write comes through here, and spreading objects of so many shapes is slower.
  const activity = Object.assign({}, given, names, author, {
    uuid: given.uuid ?? makeUuid(now),
    created_at: given.created_at ?? now,
  })
  const {
    uuid,
    type,
    created_in,
    organizationId,
    workspaceId,
    listId,
    listEntryId,
    elementId,
    userId,
    isBulk,
    created_at,
    ...content
  } = activity
  const isChat = passesFilter(activity, FILTER.CHAT, listId ? CREATED_IN.LIST : CREATED_IN.WORKSPACE)
  const ids = [organizationId, workspaceId, listId, listEntryId, elementId, userId].map(id => id ?? null)
  const texts = [
    content.message?.toLowerCase() ?? null,
    JSON.stringify(content),
    content.origin_created_at ?? created_at,
    created_at,
    now,
  ]
  const { lastInsertRowid } = database
    .prepare(insert)
    .run(uuid, type, created_in, ...ids, isPart ? partOfBulk : Number(isBulk ?? false), Number(isChat), ...texts)
  const known = caller.user && caller.user.id === userId && authorFieldsOf(caller.user)
  return changeOf(Object.assign(activity, known, { id: Number(lastInsertRowid), updated_at: now, deprecated_at: null }))
}

/** They have no short ids of their own: these are worked out from the others. */
const columns =
  "id, 'a' || id AS shortId, uuid, type, created_in, organizationId, workspaceId, listId, listEntryId, elementId, userId, isBulk, content, created_at, updated_at, deprecated_at"
const whereAllId = { id: 'id = ?', uuid: 'uuid = ?', shortId: "id = CAST(substr(?1, 2) AS INTEGER) AND 'a' || id = ?1" }

/** `where` may go on with ORDER BY and LIMIT. They are not fit to be shown yet: `ActivitySight` makes them so. */
export function findActivities(database: Database, where: string, ...values: (string | number)[]): StoredActivity[] {
  const rows = database.prepare(`SELECT ${columns} FROM activities WHERE ${where}`).all(...values) as {
    content: string
    isBulk: number
  }[]
  return rows.map(({ content, isBulk, ...row }) => ({ ...JSON.parse(content), ...row, isBulk: isBulk === 1 }))
}

export const findActivity = (database: Database, allId: string | number): StoredActivity | undefined =>
  findActivities(database, whereAllId[columnOfAllId(allId)], allId)[0]

/** Objects are merged into those that it holds; lists take the place of its own. */
export function changeActivity(
  { database, now }: WriteContext,
  before: StoredActivity,
  change: CommentChange & Pick<Activity, 'changedData' | 'bulk_rowcount'>,
): ActivityChange {
  const { deprecated_at = before.deprecated_at ?? null, ...content } = change
  const searchText = (content.message ?? before.message)?.toLowerCase() ?? null
  database
    .prepare(
      'UPDATE activities SET content = json_patch(content, ?), searchText = ?, deprecated_at = ?, updated_at = ? WHERE id = ?',
    )
    .run(JSON.stringify(content), searchText, deprecated_at, now, before.id)
  return changeOf(findActivity(database, before.id) as StoredActivity, before)
}

/** A change of very many entries goes on in a further commit: it is told as one. */
export function countFurther(
  writing: WriteContext,
  { type, listId = 0, elementId, bulk_rowcount = 0 }: NewActivity,
): ActivityChange | undefined {
  const [begun] = findActivities(
    writing.database,
    'listId = ? AND type = ? AND elementId IS ? AND userId IS ? AND isBulk = 1 ORDER BY id DESC LIMIT 1',
    ...([listId, type, elementId ?? null, writing.caller.user?.id ?? null] as number[]),
  )
  return begun && changeActivity(writing, begun, { bulk_rowcount: (begun.bulk_rowcount ?? 0) + (bulk_rowcount ?? 0) })
}

/** What lies elsewhere now, or is archived, says so in all that was recorded of it: links must lead somewhere. */
export function patchActivities(
  { database, now }: WriteContext,
  column: 'listId' | 'listEntryId',
  id: number,
  values: Partial<Activity>,
): void {
  const { workspaceId = null, ...content } = values
  const settings = Object.keys(content).map(key => `'$.${key}', ?`)
  database
    .prepare(
      `UPDATE activities SET content = json_set(content, ${settings.join()}), workspaceId = coalesce(?, workspaceId), updated_at = ? WHERE ${column} = ?`,
    )
    .run(...Object.values(content), workspaceId, now, id)
}
