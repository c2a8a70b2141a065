/** Changes of groups. The group of all users follows the members of its organization: nobody changes who is in it. */
import type { Group } from '#contract/groups'
import { TavrikError } from '#shared/errors/errors'
import type { Permission } from '#shared/people/roles'
import type { Changing } from '../accesses/accesses'
import type { Change } from '../action'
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
  { database, now }: Changing,
  before: Group,
  values: Partial<Group> = {},
): { result: Group; changes: Change[] } {
  groups.change(database, before.id, { ...values, updated_at: now })
  const after = readGroup(database, before.id)
  return { result: after, changes: [{ resource: 'GROUP', before, after }] }
}

export function putIntoGroup(writing: Changing, group: Group, userId: number) {
  writing.database.prepare('INSERT OR IGNORE INTO groupUsers VALUES (?, ?)').run(group.id, userId)
  return groupChanged(writing, group)
}

export function takeOutOfGroup(writing: Changing, group: Group, userId: number) {
  writing.database.prepare('DELETE FROM groupUsers WHERE groupId = ? AND userId = ?').run(group.id, userId)
  return groupChanged(writing, group)
}

export function takeOutSubgroup(writing: Changing, group: Group, subgroupId: number) {
  writing.database.prepare('DELETE FROM subgroups WHERE groupId = ? AND subgroupId = ?').run(group.id, subgroupId)
  return groupChanged(writing, group)
}
