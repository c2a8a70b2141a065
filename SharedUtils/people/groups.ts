/**
 * Who is in which group. Groups that are not among the given ones hold nobody; groups that hold each other end the
 * walk.
 */
export interface NestedGroup {
  id: number
  userIds?: readonly number[]
  subgroupIds?: readonly number[]
}

/** These groups and all within them, each once, every group before its subgroups. */
export function findGroupsWithin<G extends NestedGroup>(
  groupIds: Iterable<number>,
  groupsById: ReadonlyMap<number, G>,
): G[] {
  const found = new Set<G>()
  const visit = (id: number) => {
    const group = groupsById.get(id)
    if (!group || found.has(group)) return
    found.add(group)
    group.subgroupIds?.forEach(visit)
  }
  for (const id of groupIds) visit(id)
  return [...found]
}

export const byId = <T extends { id: number }>(records: readonly T[]): Map<number, T> =>
  new Map(records.map(record => [record.id, record]))

export const userIdsIn = (groups: readonly NestedGroup[]): number[] => [
  ...new Set(groups.flatMap(({ userIds = [] }) => userIds)),
]

/** Each once, in the order in which they are met. */
export const resolveUserIdsForGroups = ({
  groupIds,
  availableGroups,
}: {
  groupIds: readonly number[]
  availableGroups: readonly NestedGroup[]
}): number[] => userIdsIn(findGroupsWithin(groupIds, byId(availableGroups)))

/** The given groups and those that hold one of them, at any depth. */
function withOuterGroups(inner: readonly NestedGroup[], groups: readonly NestedGroup[]): Set<number> {
  const ids = new Set(inner.map(({ id }) => id))
  // A set is walked to its end, also over what is added on the way.
  for (const id of ids) for (const group of groups) if (group.subgroupIds?.includes(id)) ids.add(group.id)
  return ids
}

export const resolveGroupMembershipsForUser = ({
  userId,
  groups,
}: {
  userId: number
  groups: readonly NestedGroup[]
}): Set<number> =>
  withOuterGroups(
    groups.filter(({ userIds }) => userIds?.includes(userId)),
    groups,
  )

export const resolveGroupMembershipsForGroup = ({
  groupId,
  groups,
}: {
  groupId: number
  groups: readonly NestedGroup[]
}): number[] => [...withOuterGroups([{ id: groupId }], groups)].filter(id => id !== groupId)
