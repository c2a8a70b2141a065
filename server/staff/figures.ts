/**
 * What is counted over the whole platform, in SQL. It reads only the database, so that a thread of its own can do it: see
 * `counting.ts`. Whoever was invited and has not come yet is no user.
 */
import type { AnswerOf, QueryOf, RequestName } from '#contract/define'
import type { ActiveUser, LostUser, RegisteredUser, StaffChartData } from '#contract/staff'
import { activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { disarm } from '#shared/exchange/cells'
import { inviterOfUser, originOfUser } from '../accounts/origins'
import type { ReadCall } from '../queries/question'
import type { Database } from '../runtime'
import { keyOf, periodOf } from './periods'
import { readRetention } from './retention'

/** Without the account of the system itself. */
const isHere = 'registered_at IS NOT NULL AND users.deprecated_at IS NULL AND isSample >= 0'
const lastSeen = '(SELECT max(last_at) FROM activeDays WHERE userId = users.id)'
const primaryAddress = '(SELECT email FROM emails WHERE userId = users.id ORDER BY isPrimary DESC, id LIMIT 1)'
/** Nobody reads further down. */
const maxRows = 100

const rowsOf = <Row>(database: Database, query: string, ...values: (string | number | null)[]): Row[] =>
  database.prepare(query).all(...values) as Row[]
const countOf = (database: Database, query: string, ...values: (string | number)[]): number =>
  rowsOf<{ count: number }>(database, `SELECT count(*) AS count FROM ${query}`, ...values)[0]?.count ?? 0
const toTime = (given: string) => new Date(given).toISOString()

const readActive = (database: Database, after: string): ActiveUser[] =>
  rowsOf<Omit<ActiveUser, 'apps'> & { apps: string }>(
    database,
    `SELECT registered_at, max(last_at) AS last_seen, appTypes AS apps FROM activeDays JOIN users ON users.id = userId
    WHERE day >= date(?1) AND last_at >= ?1 AND ${isHere} GROUP BY userId ORDER BY userId`,
    toTime(after),
  ).map(user => ({ ...user, apps: JSON.parse(user.apps) }))

type RegisteredRow = Omit<RegisteredUser, 'apps' | 'origin' | 'organizationIds' | 'accesses' | 'isVerified'> & {
  apps: string
  provider: string
  inviterId: number | null
  inviterEmail: string | null
  organizationIds: string
  accesses: string
  isVerified: number | null
}
function readRegistered(database: Database, sinceDays: number, now: string): RegisteredUser[] {
  // A longer time than there is.
  const since = new Date(Math.max(0, Date.parse(now) - sinceDays * 86_400_000)).toISOString()
  const rows = rowsOf<RegisteredRow>(
    database,
    `SELECT *, (SELECT email FROM emails WHERE userId = inviterId AND isPrimary = 1) AS inviterEmail FROM (
      SELECT id, fullname, settings ->> 'language' AS language, ${primaryAddress} AS email, appTypes AS apps, organizationId, registered_at,
        (SELECT isVerified FROM emails WHERE userId = users.id ORDER BY isPrimary DESC, id LIMIT 1) AS isVerified,
        ${originOfUser} AS provider, ${inviterOfUser} AS inviterId,
        (SELECT json_group_array(DISTINCT groups.organizationId) FROM groupUsers JOIN groups ON groups.id = groupId
          WHERE userId = users.id AND isAllUsers) AS organizationIds,
        (SELECT json_group_array(json_array(resourceType, resourceId, roleId)) FROM accesses
          WHERE userId = users.id AND deprecated_at IS NULL) AS accesses
      FROM users WHERE registered_at >= ? AND ${isHere}) ORDER BY registered_at DESC, id`,
    since,
  )
  return rows.map(({ provider, inviterId, inviterEmail, ...row }) => {
    const accesses: RegisteredUser['accesses'] = { Workspace: {}, List: {}, Organization: {} }
    for (const [type, id, roleId] of JSON.parse(row.accesses) as [keyof typeof accesses, number, string][])
      accesses[type][id] = { roleId }
    const inviter = {
      ...(inviterEmail && { invitedByEmail: inviterEmail }),
      ...(inviterId && { invitedByUserId: inviterId }),
    }
    return {
      ...row,
      accesses,
      isVerified: row.isVerified === 1,
      apps: JSON.parse(row.apps),
      organizationIds: JSON.parse(row.organizationIds),
      origin: provider === 'none' ? null : { provider, ...(provider === 'invitation' && inviter) },
    }
  })
}

/** More bars than a screen has room for. */
const maxBars = 2000
const hourLength = 3_600_000

function countRuns(
  database: Database,
  { durationUnit, startDate, endDate }: QueryOf<'GET admin/automations'>,
): StaffChartData {
  const unit = durationUnit as 'hour' | 'day' | 'week' | 'month' | 'year'
  const barOf = (time: string) => (unit === 'hour' ? Math.floor(Date.parse(time) / hourLength) : periodOf(time, unit))
  const labelOf = (bar: number) =>
    unit === 'hour' ? new Date(bar * hourLength).toISOString().slice(0, 16).replace('T', ' ') : keyOf(bar, unit)
  const start = toTime(startDate)
  const end = toTime(endDate)
  const first = barOf(start)
  const last = barOf(end)
  if (last - first >= maxBars) throw new TavrikError('API_VALIDATION_FAILED', `This is more than ${maxBars} bars`)
  const runs = rowsOf<{ hour: string; hasFailed: number; count: number }>(
    database,
    `SELECT substr(happened_at, 1, 13) || ':00:00.000Z' AS hour, content -> '$.changedData.failedAction' IS NOT NULL AS hasFailed, count(*) AS count
    FROM activities WHERE type = ${activityTypes.TYPE.AUTOMATION_RUN} AND happened_at >= ? AND happened_at <= ? GROUP BY 1, 2`,
    start,
    end,
  )
  const bars = Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index)
  const dataset = (label: string, backgroundColor: string, hasFailed: number) => {
    const counts = new Map<number, number>()
    for (const run of runs)
      if (run.hasFailed === hasFailed) counts.set(barOf(run.hour), (counts.get(barOf(run.hour)) ?? 0) + run.count)
    return { label, backgroundColor, data: bars.map(bar => counts.get(bar) ?? 0) }
  }
  return {
    labels: bars.map(labelOf),
    datasets: [dataset('Succeeded', '#0e9f8e', 0), dataset('Failed', '#d9483b', 1)],
  }
}

const ages = [
  ['Today', 1],
  ['This week', 7],
  ['This month', 30],
  ['This quarter', 91],
  ['This year', 365],
  ['Longer ago', Number.POSITIVE_INFINITY],
] as const

/** How long organizations have not been used, and which of them lie in cold storage. */
function drawColdStorage(database: Database, now: string): AnswerOf<'GET admin/cold-storage-data'> {
  const rows = rowsOf<{ days: number | null; isFrozen: number; count: number }>(
    database,
    `WITH uses AS MATERIALIZED (SELECT organizationId, max(last_at) AS last FROM activeDays JOIN users ON users.id = userId GROUP BY 1)
    SELECT CAST(julianday(?) - julianday(last) AS INTEGER) AS days, id IN (SELECT organizationId FROM frozenOrganizations) AS isFrozen,
      count(*) AS count FROM organizations LEFT JOIN uses ON uses.organizationId = organizations.id GROUP BY 1, 2`,
    now,
  )
  const barOf = (days: number | null) => ages.findIndex(([, most]) => (days ?? Number.MAX_VALUE) < most)
  const dataset = (label: string, backgroundColor: string, isFrozen: number) => ({
    label,
    backgroundColor,
    data: ages.map((_, bar) =>
      rows.reduce((sum, row) => sum + (row.isFrozen === isFrozen && barOf(row.days) === bar ? row.count : 0), 0),
    ),
  })
  return {
    graphConfig: {
      data: {
        labels: ages.map(([label]) => label),
        datasets: [dataset('In use', '#0e9f8e', 0), dataset('In cold storage', '#3b82c4', 1)],
      },
      options: { scales: { x: { stacked: true }, y: { stacked: true, beginAtZero: true, ticks: { precision: 0 } } } },
    },
  }
}

const readLost = (database: Database, { date, minActivities }: QueryOf<'GET admin/lost-users'>): LostUser[] =>
  rowsOf<LostUser>(
    database,
    `SELECT id, fullname, ${primaryAddress} AS email, activities, ${lastSeen} AS last_seen
    FROM users JOIN (SELECT userId, count(*) AS activities FROM activities WHERE userId IS NOT NULL GROUP BY userId HAVING count(*) >= ?1) ON userId = users.id
    WHERE ${isHere} AND coalesce(${lastSeen}, '') < ?2 ORDER BY activities DESC, id`,
    minActivities,
    toTime(date),
  )

async function writeLost(database: Database, query: QueryOf<'GET admin/lost-users'>): Promise<string> {
  const { default: parser } = await import('papaparse')
  const rows = readLost(database, query).map(({ id, fullname, email, activities, last_seen }) =>
    [id, fullname, email ?? '', activities, last_seen ?? ''].map(value =>
      typeof value === 'string' ? disarm(value) : value,
    ),
  )
  return parser.unparse({ fields: ['Id', 'Name', 'Email', 'Activities', 'Last seen'], data: rows }, { quotes: true })
}

const isOpen = "deprecated_at IS NULL AND resourceType != 'privateChat'"
const openWorkspaces = `(SELECT id, name, created_by FROM workspaces WHERE ${isOpen})`
const openLists = `(SELECT id, name, workspaceId FROM lists WHERE deprecated_at IS NULL AND workspaceId IN (SELECT id FROM ${openWorkspaces}))`
const people = (type: 'List' | 'Workspace') =>
  `SELECT count(*) FROM accesses WHERE resourceType = '${type}' AND resourceId = places.id AND userId IS NOT NULL AND deprecated_at IS NULL`
const liveEntries = 'SELECT count(*) FROM entries WHERE deprecated_at IS NULL AND listId'
/** How many places have the same number. */
const grouped = (places: string, number: string) =>
  `SELECT value, count(*) AS count FROM (SELECT (${number}) AS value FROM ${places} AS places) GROUP BY value ORDER BY value`
const ranked = (places: string, amount: string) =>
  `SELECT id, name, amount FROM (SELECT id, name, (${amount}) AS amount FROM ${places} AS places)
  WHERE amount > 0 ORDER BY amount DESC, id LIMIT ${maxRows}`

/** Beside what the database says. */
export interface FigureCall<Name extends RequestName = RequestName> extends ReadCall<Name> {
  now: string
  /** How many lists the main thread has in memory, where that was asked. */
  hotTableCount: number | null
}
type Counts = { [Name in RequestName]?: (question: FigureCall<Name>) => AnswerOf<Name> | Promise<AnswerOf<Name>> }

export const countUsers = (database: Database): number => countOf(database, `users WHERE ${isHere}`)

export const aboutPlatform = {
  'GET admin/active-user-data': ({ database, query, hotTableCount }) => ({
    users: readActive(database, query.activeAfter),
    hotTableCount,
  }),
  'POST admin/retention': ({ database, body, now }) => ({ retention: readRetention(database, body, now) }),
  'GET admin/registrations': ({ database, query, now }) => ({
    users: readRegistered(database, query.sinceDays, now),
  }),
  'GET admin/automations': ({ database, query }) => ({ data: countRuns(database, query) }),
  'GET admin/cold-storage-data': ({ database, now }) => drawColdStorage(database, now),
  'GET admin/user-activity-info-from-date'({ database, query }) {
    const date = toTime(query.date)
    return {
      active: countOf(database, `users WHERE ${isHere} AND ${lastSeen} >= ?`, date),
      inactive: countOf(database, `users WHERE ${isHere} AND coalesce(${lastSeen}, '') < ?`, date),
      deprecated: countOf(database, 'users WHERE registered_at IS NOT NULL AND deprecated_at IS NOT NULL'),
    }
  },
  'GET admin/lost-users': ({ database, query }) => ({ lostUsers: readLost(database, query) }),
  'GET admin/lost-users/csv': ({ database, query }) => writeLost(database, query),
  'GET admin/general-count-data': ({ database }) => ({
    users: countUsers(database),
    organizations: countOf(database, 'organizations'),
    workspaces: countOf(database, openWorkspaces),
    lists: countOf(database, openLists),
    entries: countOf(database, 'entries WHERE deprecated_at IS NULL'),
    comments: countOf(database, `activities WHERE type = ${activityTypes.TYPE.COMMENT} AND deprecated_at IS NULL`),
    files: countOf(database, 'files'),
    automations: countOf(database, 'automations WHERE deprecated_at IS NULL'),
  }),
  'GET admin/emails-grouped-by-domain': ({ database }) =>
    rowsOf(
      database,
      `SELECT lower(substr(email, instr(email, '@') + 1)) AS domain, count(*) AS count FROM emails JOIN users ON users.id = userId
      WHERE ${isHere} GROUP BY 1 ORDER BY 2 DESC, 1 LIMIT ${maxRows}`,
    ),
  'GET admin/lists-grouped-by-member-count': ({ database }) => rowsOf(database, grouped(openLists, people('List'))),
  'GET admin/workspaces-grouped-by-member-count': ({ database }) =>
    rowsOf(database, grouped(openWorkspaces, people('Workspace'))),
  'GET admin/count-workspaces-grouped-by-list-count': ({ database }) =>
    rowsOf(
      database,
      grouped(openWorkspaces, 'SELECT count(*) FROM lists WHERE workspaceId = places.id AND deprecated_at IS NULL'),
    ),
  'GET admin/count-workspace-accesses-grouped-by-owner': ({ database }) =>
    rowsOf(
      database,
      `SELECT value, count(*) AS count FROM (SELECT sum((${people('Workspace')})) AS value FROM ${openWorkspaces} AS places GROUP BY created_by)
      GROUP BY value ORDER BY value`,
    ),
  'GET admin/lists-sorted-by-file-data': ({ database }) =>
    rowsOf(
      database,
      ranked(
        openLists,
        'SELECT total(size) FROM files WHERE id IN (SELECT fileId FROM fileHolds WHERE listId = places.id AND released_at IS NULL)',
      ),
    ),
  'GET admin/lists-sorted-by-entry-count': ({ database }) =>
    rowsOf(database, ranked(openLists, `${liveEntries} = places.id`)),
  'GET admin/workspaces-sorted-by-entry-count': ({ database }) =>
    rowsOf(
      database,
      ranked(
        openWorkspaces,
        `${liveEntries} IN (SELECT id FROM lists WHERE workspaceId = places.id AND deprecated_at IS NULL)`,
      ),
    ),
} satisfies Counts
