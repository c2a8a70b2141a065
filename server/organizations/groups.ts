/** Changes of groups. The group of all users follows the members of its organization: nobody changes who is in it. */
import type { Group } from '#contract/groups'
import { TavrikError } from '#shared/errors/errors'
import type { Permission } from '#shared/people/roles'
import { type AccessWriteContext, addAccess, endAccess } from '../accesses/accesses'
import type { ResourceChange } from '../action'
import { findRecords } from '../lists/records'
import { organizationTarget, type ReadContext, requireRight } from '../rights/rights'
import type { Database } from '../runtime'
import { findGroups, groups, readGroup } from './records'

interface Identifiers {
  id: number
  organizationId: number
}

export function getGroup(database: Database, { id, organizationId }: Identifiers): Group {
  const [group] = findGroups(database, 'id = ? AND organizationId = ? AND deprecated_at IS NULL', id, organizationId)
  if (!group) throw new TavrikError('NOT_FOUND', 'There is no such group')
  return group
}

/** The group that an action names, for somebody who may do this to it. */
export function openGroup(call: ReadContext & { identifiers: Identifiers }, permission: Permission): Group {
  requireRight(call, organizationTarget(call.identifiers.organizationId), permission)
  const group = getGroup(call.database, call.identifiers)
  if (group.isAllUsers && permission !== 'updateOrganizationGroups') throw new TavrikError('FORBIDDEN')
  return group
}

/** Once its people or subgroups are written, or with other values of its own. */
export function groupChanged(
  { database, now }: AccessWriteContext,
  before: Group,
  values: Partial<Group> = {},
): { result: Group; changes: ResourceChange[] } {
  groups.change(database, before.id, { ...values, updated_at: now })
  const after = readGroup(database, before.id)
  return { result: after, changes: [{ resource: 'GROUP', before, after }] }
}

export function putIntoGroup(writing: AccessWriteContext, group: Group, userId: number) {
  writing.database.prepare('INSERT OR IGNORE INTO groupUsers VALUES (?, ?)').run(group.id, userId)
  return groupChanged(writing, group)
}

export function takeOutOfGroup(writing: AccessWriteContext, group: Group, userId: number) {
  writing.database.prepare('DELETE FROM groupUsers WHERE groupId = ? AND userId = ?').run(group.id, userId)
  return groupChanged(writing, group)
}

export function takeOutSubgroup(writing: AccessWriteContext, group: Group, subgroupId: number) {
  writing.database.prepare('DELETE FROM subgroups WHERE groupId = ? AND subgroupId = ?').run(group.id, subgroupId)
  return groupChanged(writing, group)
}

export function addGroup(
  writing: AccessWriteContext,
  organizationId: number,
  values: Pick<Group, 'name' | 'description'> & { uuid: string },
): { result: Group; changes: ResourceChange[] } {
  const { database, now } = writing
  const { id } = groups.add(database, {
    ...values,
    organizationId,
    isAllUsers: false,
    created_at: now,
    updated_at: now,
  })
  const group = readGroup(database, id)
  // The least of all roles: being in a group lifts nobody before somebody decides so.
  const role = { groupId: id, roleId: 'readOnlyOrganizationUser' }
  const access = addAccess(writing, organizationTarget(organizationId), role)
  return {
    result: group,
    changes: [
      { resource: 'GROUP', after: group },
      { resource: 'ACCESS', after: access },
    ],
  }
}

/** With all that it was given. */
export function endGroup(writing: AccessWriteContext, group: Group): { result: Group; changes: ResourceChange[] } {
  const { database, now } = writing
  const outside = 'id IN (SELECT groupId FROM subgroups WHERE subgroupId = ?)'
  const left = findGroups(database, outside, group.id).flatMap(
    outer => takeOutSubgroup(writing, outer, group.id).changes,
  )
  const ended = findRecords(database, 'accesses', 'groupId = ? AND deprecated_at IS NULL', group.id).map(access =>
    endAccess(writing, access),
  )
  for (const table of ['groupUsers', 'subgroups'])
    database.prepare(`DELETE FROM ${table} WHERE groupId = ?`).run(group.id)
  const { result, changes } = groupChanged(writing, group, { deprecated_at: now })
  return { result, changes: [...changes, ...left, ...ended] }
}
