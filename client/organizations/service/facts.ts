/** What is said of organizations, their groups and their members, worked out from the records alone. */
import { text } from '#client/core'
import type { Access } from '#contract/accesses'
import type { Group } from '#contract/groups'
import type { Member, Organization } from '#contract/organizations'
import { resolveGroupMembershipsForGroup, resolveGroupMembershipsForUser } from '#shared/people/groups'
import { resolveWorkspacesAndListsForUser } from '#shared/people/reached-resources'
import { findRole } from '#shared/people/roles'
import { getSummaryForAccessCounts } from '../accesses/summaries'

/** Administrators know more of people than others do. */
type AnyMember = Partial<Member>

export const countMembers = ({ volumeDetails }: Organization): string =>
  text('USER_COUNT', { users: volumeDetails?.userIds.length || 1 })

export function nameRole({ roleId }: { roleId?: string }): string | undefined {
  const role = findRole(roleId)
  return role && text(role.translateId)
}

const countAddresses = ({ emailCount, emails }: AnyMember) => emailCount ?? emails?.length ?? 0

export const facts = {
  resolveGroupMembershipsForUser,
  resolveGroupMembershipsForGroup,
  resolveWorkspacesAndListsForUser,

  getOrganizationInformation: ({ organization }: { organization: Organization }): string =>
    `${countMembers(organization)} · ${nameRole(organization) ?? text('ORGANIZATION_GUEST')}`,
  isMultiUserOrganization: (organization: Organization | null | undefined): boolean =>
    Boolean(organization?.showAsOrganization || (organization?.volumeDetails?.userIds.length ?? 0) > 1),
  isAppInstallableForOrganization: ({
    organization,
    appType,
  }: {
    organization: Organization | null | undefined
    appType: string
  }): boolean => organization?.settings.installableApps?.[appType] !== false,

  getGroupName: ({ name, isAllUsers }: Pick<Group, 'name' | 'isAllUsers'>): string =>
    isAllUsers ? text('ALL_USERS_GROUP') : name,
  getGroupMembershipSummary({ userIds = [], subgroupIds = [] }: Partial<Group>): string {
    const users = userIds.length
    const subgroups = subgroupIds.length
    if (users > 0)
      return subgroups > 0 ? text('USER_AND_SUBGROUP_COUNT', { users, subgroups }) : text('USER_COUNT', { users })
    return subgroups > 0 ? text('SUBGROUP_COUNT', { subgroups }) : text('NO_USERS_OR_SUBGROUPS')
  },
  getResourceAccessSummary(accesses: readonly Pick<Access, 'groupId'>[]): string {
    const groups = accesses.filter(({ groupId }) => groupId).length
    return getSummaryForAccessCounts({ users: accesses.length - groups, groups })
  },

  isUserGuest: ({ isGuest }: AnyMember): boolean => isGuest === true,
  isUserImported: (user: AnyMember): boolean => !user.registered_at && countAddresses(user) === 0,
  isInvitationPendingForUser: (user: AnyMember): boolean => !user.registered_at && countAddresses(user) > 0,
  getOrganizationRoleForUser: (user: AnyMember): string =>
    nameRole(user) ?? text(user.isGuest ? 'ORGANIZATION_GUEST' : 'NO_ORGANIZATION_ROLE'),
  getEmailAddressForUser: ({ emails = [] }: { emails?: readonly { email: string; isPrimary: boolean }[] }): string =>
    (emails.find(({ isPrimary }) => isPrimary) ?? emails[0])?.email ?? '',
}
