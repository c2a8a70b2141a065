/** Who and what an organization has, as tables for a spreadsheet. */
import { sortBy } from 'es-toolkit'
import { text } from '#client/core'
import type { Group } from '#contract/groups'
import type { Member, OrganizationResources } from '#contract/organizations'
import { apps } from '#shared/apps/apps'
import { findRole } from '#shared/people/roles'
import { placesOfGroup } from '../groups/places-of-group'
import { everybody } from '../people'

export interface ExportTable {
  fields: string[]
  data: string[][]
}
type Writers = { getGroupName: (group: Group) => string; formatMoment: (moment: string) => string }

const last = Number.POSITIVE_INFINITY
const orderOfRole = ({ roleId }: { roleId?: string }) => findRole(roleId)?.sortOrder ?? last
const nameRole = ({ roleId }: { roleId?: string }) => {
  const role = findRole(roleId)
  return text(role?.translateId ?? 'ORGANIZATION_GUEST')
}
const join = (names: readonly string[]) => names.toSorted().join(', ')
const lastNameOf = ({ fullname }: Member) => fullname.trim().split(/\s+/).at(-1) ?? ''

export function tableOfUsers(resources: OrganizationResources, { formatMoment }: Writers): ExportTable {
  const columns = sortBy(Object.values(apps), ['name'])
  const users = sortBy(everybody(resources), [orderOfRole, lastNameOf, 'id'])
  return {
    fields: [
      ...['Name', 'Role', 'Primary Email', 'Secondary Emails', 'Last Activity'],
      ...columns.map(({ name }) => name),
    ],
    data: users.map(user => {
      const [primary, others] = [true, false].map(isPrimary =>
        user.emails.filter(email => email.isPrimary === isPrimary).map(({ email }) => email),
      ) as [string[], string[]]
      return [
        user.fullname,
        nameRole(user),
        primary[0] ?? '',
        others.join(' '),
        user.last_seen ? formatMoment(user.last_seen) : 'N/A',
        ...columns.map(({ type }) =>
          user.appInstances ? (user.appInstances.some(({ appType }) => appType === type) ? 'X' : '') : 'N/A',
        ),
      ]
    }),
  }
}

export function tableOfGroups(resources: OrganizationResources, { getGroupName }: Writers): ExportTable {
  const groups = sortBy(resources.groups, [({ isAllUsers }) => (isAllUsers ? 0 : 1), orderOfRole, getGroupName, 'id'])
  return {
    fields: (
      ['GROUP_NAME', 'DESCRIPTION', 'GROUP_ROLE', 'USERS', 'WORKSPACES_COLUMN', 'LISTS_COLUMN', 'SUBGROUPS'] as const
    ).map(key => text(key)),
    data: groups.map(group => {
      const { workspaces, lists } = placesOfGroup(group, resources)
      const users = resources.users.filter(({ id }) => group.userIds.includes(id))
      const subgroups = resources.groups.filter(({ id }) => group.subgroupIds.includes(id))
      return [
        getGroupName(group),
        group.description ?? '',
        nameRole(group),
        join(users.map(({ fullname }) => fullname)),
        join(workspaces.map(({ name }) => name)),
        join(lists.map(({ name }) => name)),
        join(subgroups.map(getGroupName)),
      ]
    }),
  }
}
