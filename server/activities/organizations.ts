/** What is recorded for the administrators of an organization: who came and went, and what became of its groups. */
import { difference } from 'es-toolkit'
import type { Access } from '#contract/accesses'
import type { Group } from '#contract/groups'
import { activityTypes } from '#shared/constants/data-model/activities'
import { readAccount } from '../accounts/people'
import type { Change } from '../action'
import { groups } from '../organizations/records'
import type { Database } from '../runtime'
import { isLive } from './places'
import type { NewActivity } from './records'

const { TYPE, CREATED_IN } = activityTypes
type Told = Pick<NewActivity, 'type' | 'changedData'>

function describeGroup(database: Database, before: Group | undefined, after: Group | undefined): Told[] {
  const { name: groupName, isAllUsers } = (after ?? before) as Group
  if (isAllUsers) return []
  if (!before || !after || !isLive(after))
    return [
      {
        type: before ? TYPE.DEPRECATED_ORGANIZATION_GROUP : TYPE.CREATED_ORGANIZATION_GROUP,
        changedData: { groupName },
      },
    ]
  const user = (type: Told['type']) => (id: number) => ({
    type,
    changedData: { groupName, userDisplayname: readAccount(database, id)?.displayname },
  })
  const subgroup = (type: Told['type']) => (id: number) => ({
    type,
    changedData: { groupName, subgroupName: groups.find(database, id)?.name },
  })
  return [
    ...difference(after.userIds, before.userIds).map(user(TYPE.ADDED_USER_TO_GROUP)),
    ...difference(before.userIds, after.userIds).map(user(TYPE.REMOVED_USER_FROM_GROUP)),
    ...difference(after.subgroupIds, before.subgroupIds).map(subgroup(TYPE.ADDED_SUBGROUP_TO_GROUP)),
    ...difference(before.subgroupIds, after.subgroupIds).map(subgroup(TYPE.REMOVED_SUBGROUP_FROM_GROUP)),
  ]
}

function describeMember(
  database: Database,
  before: Access | undefined,
  after: Access | undefined,
  now: string,
): Told[] {
  const { userId, roleId } = (after ?? before) as Access
  const member =
    userId && isLive(before) !== isLive(after) && roleId !== 'organizationOwner' && readAccount(database, userId)
  if (!member) return []
  const come = member.created_at === now ? TYPE.CREATED_ORGANIZATION_USER : TYPE.ADDED_USER_TO_ORGANIZATION
  const gone = member.deprecated_at ? TYPE.DEPRECATED_ORGANIZATION_USER : TYPE.REMOVED_USER_FROM_ORGANIZATION
  return [{ type: isLive(after) ? come : gone, changedData: { userDisplayname: member.displayname } }]
}

export function describeOrganizationChange(database: Database, change: Change, now: string): NewActivity[] {
  const inside = (organizationId: number | undefined, told: Told[]) =>
    told.map(each => ({ ...each, created_in: CREATED_IN.ORGANIZATION, organizationId }))
  if (change.resource === 'GROUP')
    return inside((change.after ?? change.before)?.organizationId, describeGroup(database, change.before, change.after))
  if (change.resource !== 'ACCESS') return []
  const { before, after } = change as { before?: Access; after?: Access }
  const { resourceType, resourceId } = (after ?? before) as Access
  return resourceType === 'Organization' ? inside(resourceId, describeMember(database, before, after, now)) : []
}
