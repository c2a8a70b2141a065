/** Who has access, with the names that people know them by. */

import { sortBy } from 'es-toolkit'
import { anyStringMatches } from '#client/core'
import type { Access } from '#contract/accesses'
import type { Group } from '#contract/groups'
import type { User } from '#contract/users'
import { findRole } from '#shared/people/roles'

export interface PlaceMember {
  access: Access
  name: string
  user?: User
  group?: Group
}

/** The strongest role first, then by name. Accesses by a link belong to nobody. */
export function toMembers(
  accesses: readonly Access[],
  users: readonly User[],
  groups: readonly Group[],
  nameGroup: (group: Group) => string,
): PlaceMember[] {
  const usersById = new Map(users.map(user => [user.id, user]))
  const groupsById = new Map(groups.map(group => [group.id, group]))
  const members = accesses.flatMap((access): PlaceMember[] => {
    const user = usersById.get(access.userId ?? Number.NaN)
    const group = groupsById.get(access.groupId ?? Number.NaN)
    if (user) return [{ access, user, name: user.fullname || user.username }]
    return group ? [{ access, group, name: nameGroup(group) }] : []
  })
  return sortBy(members, [({ access }) => findRole(access.roleId)?.sortOrder ?? 99, ({ name }) => name.toLowerCase()])
}

const keyOf = ({ user, group }: PlaceMember) => (user ? `user ${user.id}` : `group ${group?.id}`)

/** Whoever changes one role after the other finds the next person where they stood, as long as nobody comes or goes. */
export function keepPlaces(members: readonly PlaceMember[], before: readonly PlaceMember[] = []): PlaceMember[] {
  const byKey = new Map(members.map(member => [keyOf(member), member]))
  const kept = before.flatMap(member => byKey.get(keyOf(member)) ?? [])
  return kept.length === members.length && before.length === members.length ? kept : [...members]
}

/** What a role in a workspace is in each of its lists. */
export const toListRoleId = (roleId: string): string => roleId.replace('workspace', 'list').replace('Workspace', 'List')

export const matches =
  (query: string) =>
  ({ name, user }: PlaceMember): boolean =>
    anyStringMatches([name, user?.username], query.trim())
