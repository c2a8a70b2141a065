/** Organizations and groups as they lie in their tables. Asks for nobody's rights. */
import type { Group } from '#contract/groups'
import { type Organization, organizationPermissions } from '#contract/organizations'
import { findAccesses, idsOf } from '../accesses/records'
import { table } from '../core/table'
import type { Database } from '../runtime'

export const organizations = table<Organization>('organizations', {
  objects: ['settings'],
  truths: [
    'showAsOrganization',
    'samlIsEnabled',
    'samlProvisionUsers',
    'scimIsEnabled',
    ...Object.keys(organizationPermissions),
  ],
})
export const groups = table<Omit<Group, 'userIds' | 'subgroupIds'>>('groups', { truths: ['isAllUsers'] })

export const findGroups = (database: Database, where: string, ...values: (string | number)[]): Group[] =>
  groups.findAll(database, where, ...values).map(group => ({
    ...group,
    userIds: idsOf(database, 'SELECT userId AS id FROM groupUsers WHERE groupId = ? ORDER BY userId', group.id),
    subgroupIds: idsOf(
      database,
      'SELECT subgroupId AS id FROM subgroups WHERE groupId = ? ORDER BY subgroupId',
      group.id,
    ),
  }))

export const readGroup = (database: Database, id: number): Group => findGroups(database, 'id = ?', id)[0] as Group

export const readGroupsOf = (database: Database, organizationId: number): Group[] =>
  findGroups(database, 'organizationId = ? AND deprecated_at IS NULL ORDER BY id', organizationId)

export const findMemberIds = (database: Database, organizationId: number): number[] =>
  idsOf(
    database,
    'SELECT userId AS id FROM groupUsers JOIN groups ON groups.id = groupId WHERE organizationId = ? AND isAllUsers ORDER BY userId',
    organizationId,
  )

/** Where somebody is a member. */
export const findOrganizationIdsOf = (database: Database, userId: number): number[] =>
  idsOf(
    database,
    'SELECT organizationId AS id FROM groupUsers JOIN groups ON groups.id = groupId WHERE userId = ? AND isAllUsers',
    userId,
  )

export const ownerOf = (database: Database, organizationId: number | null | undefined): number | undefined =>
  organizationId
    ? (findAccesses(
        database,
        { resourceType: 'Organization', resourceId: organizationId },
        "roleId = 'organizationOwner'",
      )[0]?.userId ?? undefined)
    : undefined
