/**
 * Which of several accesses counts for a person: their own, else the strongest of their groups. Store and server decide
 * it alike.
 */
import type { Access } from '#contract/accesses'
import { findRole } from '#shared/people/roles'
import { byId, findGroupsWithin, type NestedGroup, userIdsIn } from './groups'

type Input = Pick<Access, 'userId' | 'groupId' | 'provider' | 'roleId'>

/** A role that is not known has none. */
export const strengthOf = ({ roleId }: Pick<Access, 'roleId'>): number => findRole(roleId)?.permissions.length ?? 0

/** Sorts the one that counts to the front. Of two equally strong groups the older one wins. */
export const byPrecedence = (a: Input, b: Input): number =>
  Number(Boolean(b.userId)) - Number(Boolean(a.userId)) ||
  strengthOf(b) - strengthOf(a) ||
  (a.groupId ?? 0) - (b.groupId ?? 0)

/** Two accesses are for the same recipient when this is equal. */
export function stringifyAccessRecipient(access: Input): string | null {
  const { userId, groupId, provider } = access
  if (Number.isFinite(userId)) return `user-${userId}`
  if (Number.isFinite(groupId)) return `group-${groupId}`
  if (typeof provider === 'string') return `provider-${provider}`
  console.warn('Unknown recipient for access', access)
  return null
}

/**
 * The known people whom these accesses reach, by their ids. Of two accesses for the same recipient the later one holds.
 */
export function resolveUsersForAccesses<A extends Input, U extends { id: number }>(given: {
  accesses: readonly A[]
  availableUsers: readonly U[]
  availableGroups?: readonly NestedGroup[]
}): (U & { access: A })[] {
  const { accesses, availableUsers, availableGroups = [] } = given
  const groups = byId(availableGroups)
  const personal = new Map(
    accesses
      .filter(({ userId, groupId }) => userId || groupId)
      .map(access => [stringifyAccessRecipient(access), access]),
  )
  const counting = new Map<number, A>()
  for (const access of [...personal.values()].sort(byPrecedence)) {
    const reached = access.userId ? [access.userId] : userIdsIn(findGroupsWithin([access.groupId as number], groups))
    for (const id of reached) if (!counting.has(id)) counting.set(id, access)
  }
  return availableUsers
    .flatMap(user => {
      const access = counting.get(user.id)
      return access ? [{ ...user, access }] : []
    })
    .sort((a, b) => a.id - b.id)
}
