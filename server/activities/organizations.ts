/** What is recorded for the administrators of an organization: who came and went, and what became of its groups. */
import { difference } from 'es-toolkit'
import type { Account } from '#contract/accounts'
import type { Group } from '#contract/groups'
import { activityTypes } from '#shared/constants/data-model/activities'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import type { Consequence } from '../consequences'
import { groups } from '../organizations/records'
import type { Database } from '../runtime'
import { isLive } from './places'
import type { NewActivity } from './records'

const { TYPE, CREATED_IN } = activityTypes
type OrganizationActivity = Pick<NewActivity, 'type' | 'changedData'>

function describeGroup(
  database: Database,
  before: Group | undefined,
  after: Group | undefined,
): OrganizationActivity[] {
  const { name: groupName, isAllUsers } = (after ?? before) as Group
  if (isAllUsers) return []
  if (!before || !after || !isLive(after))
    return [
      {
        type: before ? TYPE.DEPRECATED_ORGANIZATION_GROUP : TYPE.CREATED_ORGANIZATION_GROUP,
        changedData: { groupName },
      },
    ]
  const user = (type: OrganizationActivity['type']) => (id: number) => ({
    type,
    changedData: { groupName, userDisplayname: readAccount(database, id)?.displayname },
  })
  const subgroup = (type: OrganizationActivity['type']) => (id: number) => ({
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

/** Everybody who belongs to an organization is in its group of all users: a role alone makes no member. */
function describeMembers({ database, changes, now }: Consequence, before: Group, after: Group): OrganizationActivity[] {
  const told =
    (
      come: OrganizationActivity['type'],
      special: OrganizationActivity['type'],
      isSpecial: (account: Account) => boolean,
    ) =>
    (id: number) => {
      const account = readAccount(database, id)
      if (!account) return []
      // Whoever was deleted bears no name any more.
      const known = changes.find(each => each.resource === 'CURRENT_USER' && each.before?.id === id)?.before as
        | Account
        | undefined
      const { displayname } = known ?? account
      return { type: isSpecial(account) ? special : come, changedData: { userDisplayname: displayname } }
    }
  return [
    ...difference(after.userIds, before.userIds).flatMap(
      told(TYPE.ADDED_USER_TO_ORGANIZATION, TYPE.CREATED_ORGANIZATION_USER, account => account.created_at === now),
    ),
    ...difference(before.userIds, after.userIds).flatMap(
      told(TYPE.REMOVED_USER_FROM_ORGANIZATION, TYPE.DEPRECATED_ORGANIZATION_USER, account =>
        Boolean(account.deprecated_at),
      ),
    ),
  ]
}

export function describeOrganizationChange(
  consequence: Consequence,
  { resource, ...change }: ResourceChange,
): NewActivity[] {
  if (resource !== 'GROUP') return []
  const { before, after } = change as { before?: Group; after?: Group }
  const { organizationId, isAllUsers } = (after ?? before) as Group
  const isMembership = isAllUsers && before && after
  const told = isMembership
    ? describeMembers(consequence, before, after)
    : describeGroup(consequence.database, before, after)
  return told.map(each => ({ ...each, created_in: CREATED_IN.ORGANIZATION, organizationId }))
}
