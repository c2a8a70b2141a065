/**
 * The groups of an organization, as its directory sees and changes them. The group of all users follows the members by
 * itself, so it is not there.
 */
import { difference } from 'es-toolkit'
import type { Group } from '#contract/groups'
import { createUUID } from '#shared/utils/random'
import { findGroupIdsWithin, idsOf } from '../accesses/records'
import type { ResourceChange } from '../action'
import { addGroup, endGroup, groupChanged } from '../organizations/groups'
import { findGroups, readGroup } from '../organizations/records'
import { attributeOf, type DirectoryResource } from './attributes'
import { type Directory, type DirectoryWriteContext, write } from './directory'
import { ScimError } from './scim-error'

export const groupSchema = 'urn:ietf:params:scim:schemas:core:2.0:Group'
const maxNameLength = 10_000

const own = 'organizationId = ? AND NOT isAllUsers AND deprecated_at IS NULL'
export const findOwnGroups = ({ database, organizationId }: Directory): Group[] =>
  findGroups(database, `${own} ORDER BY id`, organizationId)

export function getOwnGroup({ database, organizationId }: Directory, uuid: string): Group {
  const [group] = findGroups(database, `${own} AND uuid = ?`, organizationId, uuid)
  if (!group) throw new ScimError(404, undefined, 'The organization has no such group')
  return group
}

const findUuids = ({ database }: Directory, table: 'users' | 'groups', ids: readonly number[]) =>
  database
    .prepare(
      `SELECT uuid, ${table === 'users' ? 'fullname' : 'name'} AS name FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`,
    )
    .all(JSON.stringify(ids)) as { uuid: string; name: string }[]

/** Guests and other people whom the organization does not manage are no business of the directory. */
const findKnownMembers = ({ database, organizationId }: Directory, { id }: Group): number[] =>
  idsOf(
    database,
    `SELECT id FROM users JOIN groupUsers ON userId = id
      WHERE groupId = ? AND organizationId = ? AND deprecated_at IS NULL ORDER BY id`,
    id,
    organizationId,
  )

export function showGroup(directory: Directory, group: Group): DirectoryResource {
  const { database, locate } = directory
  const { externalId } = (database
    .prepare('SELECT externalId FROM provisionedGroups WHERE groupId = ?')
    .get(group.id) ?? {}) as { externalId?: string | null }
  const membersFrom = (table: 'users' | 'groups', ids: readonly number[]) => {
    const [type, place] = table === 'users' ? (['User', 'Users'] as const) : (['Group', 'Groups'] as const)
    return findUuids(directory, table, ids).map(({ uuid, name }) => ({
      value: uuid,
      display: name,
      type,
      $ref: locate(place, uuid),
    }))
  }
  return {
    schemas: [groupSchema],
    id: group.uuid,
    ...(externalId && { externalId }),
    displayName: group.name,
    members: [...membersFrom('users', findKnownMembers(directory, group)), ...membersFrom('groups', group.subgroupIds)],
    meta: {
      resourceType: 'Group',
      created: group.created_at,
      lastModified: group.updated_at,
      location: locate('Groups', group.uuid as string),
    },
  }
}

interface ProvisionedGroup {
  name: string
  externalId: string | null
  userIds: number[]
  subgroupIds: number[]
}

function readWanted(directory: Directory, resource: DirectoryResource): ProvisionedGroup {
  const { database, organizationId } = directory
  const name = attributeOf(resource, 'displayName')
  const externalId = attributeOf(resource, 'externalId')
  if (typeof name !== 'string' || !name.trim() || name.length > maxNameLength)
    throw new ScimError(400, 'invalidValue', 'displayName is required')
  const members = [attributeOf(resource, 'members') ?? []].flat().map(member => attributeOf(member, 'value'))
  const uuids = JSON.stringify([...new Set(members)])
  const find = (table: 'users' | 'groups') =>
    idsOf(
      database,
      `SELECT id FROM ${table} WHERE organizationId = ? AND deprecated_at IS NULL ${table === 'groups' ? 'AND NOT isAllUsers' : ''}
        AND uuid IN (SELECT value FROM json_each(?))`,
      organizationId,
      uuids,
    )
  const userIds = find('users')
  const subgroupIds = find('groups')
  if (userIds.length + subgroupIds.length !== new Set(members).size)
    throw new ScimError(400, 'invalidValue', 'The organization manages no such member')
  return {
    name: name.replaceAll('\0', '').trim(),
    externalId: typeof externalId === 'string' && externalId ? externalId.slice(0, 1000) : null,
    userIds,
    subgroupIds,
  }
}

function save(
  directory: Directory,
  writing: DirectoryWriteContext,
  group: Group,
  wanted: ProvisionedGroup,
): ResourceChange[] {
  const { database } = writing
  database
    .prepare('INSERT OR REPLACE INTO provisionedGroups (groupId, externalId) VALUES (?, ?)')
    .run(group.id, wanted.externalId)
  const known = findKnownMembers(directory, group)
  const come = difference(wanted.userIds, known)
  const gone = difference(known, wanted.userIds)
  const inner = difference(wanted.subgroupIds, group.subgroupIds)
  const outer = difference(group.subgroupIds, wanted.subgroupIds)
  if (inner.some(id => findGroupIdsWithin(database, [id]).includes(group.id)))
    throw new ScimError(400, 'invalidValue', 'A group can not be within itself')
  if (![come, gone, inner, outer].some(({ length }) => length) && wanted.name === group.name) return []
  for (const id of come) database.prepare('INSERT OR IGNORE INTO groupUsers VALUES (?, ?)').run(group.id, id)
  for (const id of gone) database.prepare('DELETE FROM groupUsers WHERE groupId = ? AND userId = ?').run(group.id, id)
  for (const id of inner) database.prepare('INSERT OR IGNORE INTO subgroups VALUES (?, ?)').run(group.id, id)
  for (const id of outer)
    database.prepare('DELETE FROM subgroups WHERE groupId = ? AND subgroupId = ?').run(group.id, id)
  return groupChanged(writing, group, { name: wanted.name }).changes
}

export function createGroup(directory: Directory, resource: DirectoryResource): Promise<Group> {
  const { database, organizationId } = directory
  const wanted = readWanted(directory, resource)
  return write(directory, writing => {
    const added = addGroup(writing, organizationId, { uuid: createUUID(), name: wanted.name })
    const changes = [...added.changes, ...save(directory, writing, added.result, wanted)]
    return { result: readGroup(database, added.result.id), changes }
  })
}

export function changeGroup(directory: Directory, group: Group, resource: DirectoryResource): Promise<Group> {
  const wanted = readWanted(directory, resource)
  return write(directory, writing => {
    const changes = save(directory, writing, group, wanted)
    return { result: readGroup(directory.database, group.id), changes }
  })
}

export const deleteGroup = (directory: Directory, group: Group): Promise<unknown> =>
  write(directory, writing => endGroup(writing, group))
