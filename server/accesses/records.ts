/** Accesses as they lie in their table, and the ways from them to people. Asks for nobody's rights. */
import { xor } from 'es-toolkit'
import type { Access } from '#contract/accesses'
import type { ResourceChange } from '../action'
import { findRecords } from '../lists/records'
import type { Database } from '../runtime'

export interface AccessTarget {
  resourceType: 'List' | 'Workspace' | 'Organization'
  resourceId: number
}
export type StoredAccess = Access & { restrictionsId?: string | null }

export const placeOf = ({ resourceType, resourceId }: Pick<Access, 'resourceType' | 'resourceId'>): AccessTarget =>
  ({ resourceType, resourceId }) as AccessTarget

const idNames = { List: 'listId', Workspace: 'workspaceId', Organization: 'organizationId' } as const
/** As others read it. */
export const toAccess = ({ restrictionsId: _, ...access }: StoredAccess): Access => ({
  ...access,
  [idNames[placeOf(access).resourceType]]: access.resourceId,
})

/** The live ones of a place. Values in the condition are `?3` and following. */
export const findAccesses = (
  database: Database,
  { resourceType, resourceId }: AccessTarget,
  where = '1 ORDER BY id',
  ...values: (string | number)[]
): StoredAccess[] =>
  findRecords(
    database,
    'accesses',
    `resourceType = ?1 AND resourceId = ?2 AND deprecated_at IS NULL AND ${where}`,
    resourceType,
    resourceId,
    ...values,
  )

export const findAccessOf = (database: Database, place: AccessTarget, userId: number): StoredAccess | undefined =>
  findAccesses(database, place, 'userId = ?3', userId)[0]

/** A query for the groups that the person in this parameter is in, themselves or through a subgroup. */
export const groupsOfUser = (parameter: string): string =>
  `WITH RECURSIVE around (id) AS (
    SELECT groupId FROM groupUsers WHERE userId = ${parameter} UNION SELECT groupId FROM subgroups JOIN around ON subgroupId = around.id)
  SELECT id FROM around`

/** The live ones that name this person, or a group that they are in. */
export const findAccessesReaching = (database: Database, userId: number): StoredAccess[] =>
  findRecords(
    database,
    'accesses',
    `deprecated_at IS NULL AND (userId = ?1 OR groupId IN (${groupsOfUser('?1')}))`,
    userId,
  )

export const idsOf = (database: Database, query: string, ...values: (string | number)[]): number[] =>
  (database.prepare(query).all(...values) as { id: number }[]).map(({ id }) => id)

const within =
  'WITH RECURSIVE within (id) AS (SELECT value FROM json_each(?) UNION SELECT subgroupId FROM subgroups JOIN within ON groupId = within.id)'
/** These groups and all in them. */
export const findGroupIdsWithin = (database: Database, groupIds: readonly number[]): number[] =>
  idsOf(database, `${within} SELECT id FROM within ORDER BY id`, JSON.stringify(groupIds))

export const findUserIdsWithin = (database: Database, groupIds: readonly number[]): number[] =>
  groupIds.length
    ? idsOf(
        database,
        `${within} SELECT DISTINCT userId AS id FROM groupUsers WHERE groupId IN within`,
        JSON.stringify(groupIds),
      )
    : []

/** Everybody whom these accesses name, themselves or through a group. */
export function findReached(database: Database, accesses: readonly Pick<Access, 'userId' | 'groupId'>[]): Set<number> {
  const groupIds = accesses.flatMap(({ groupId }) => groupId ?? [])
  return new Set([...accesses.flatMap(({ userId }) => userId ?? []), ...findUserIdsWithin(database, groupIds)])
}

/** Public lists that opened, closed or show something else. No access names those who may see more or less by that. */
export const findPlacedPublicLists = (changes: readonly ResourceChange[]): Set<number> =>
  new Set(
    changes.flatMap(({ resource, before, after }) => {
      if (resource === 'ACCESS') {
        const { provider, resourceId } = (after ?? before) as Access
        return provider === 'public' ? resourceId : []
      }
      return resource === 'LIST' && before?.isPublic && after && before.deprecated_at !== after.deprecated_at
        ? after.id
        : []
    }),
  )

/** Who may see more or less after these changes, also because a group has another member. */
export function findConcerned(database: Database, changes: readonly ResourceChange[]): Set<number> {
  const accesses = changes.flatMap(({ resource, before, after }) =>
    resource === 'ACCESS' ? ((after ?? before) as Access) : [],
  )
  const ofGroups = changes.flatMap(({ resource, before, after }) =>
    resource === 'GROUP' ? xor(before?.userIds ?? [], after?.userIds ?? []) : [],
  )
  return new Set([...findReached(database, accesses), ...ofGroups])
}
