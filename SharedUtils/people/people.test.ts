/*
 * Checks the walk through nested groups in both directions, and the two resolvers built on it: one
 * starts from accesses and finds people, the other starts from a person and finds workspaces and
 * lists. All cases share one set of groups with a chain, a cycle and an unknown subgroup, so a
 * changed member there shifts several expectations.
 */
import { expect, test } from 'vitest'
import type { Access } from '#contract/accesses'
import { resolveUsersForAccesses } from './accesses'
import { resolveGroupMembershipsForGroup, resolveUserIdsForGroups } from './groups'
import { resolveWorkspacesAndListsForUser } from './reached-resources'

/** 1 holds 2, which holds 3 and one that is not known; 4 and 5 hold each other. */
const groups = [
  { id: 1, userIds: [3, 4], subgroupIds: [2] },
  { id: 2, userIds: [4, 5], subgroupIds: [3, 99] },
  { id: 3, userIds: [6] },
  { id: 4, userIds: [6], subgroupIds: [5] },
  { id: 5, userIds: [7], subgroupIds: [4] },
]

// Group 1 reaches 6 through 2 and 3, and names 4 once although two groups have it. Outer groups
// come nearest first: 3 is in 2, which is in 1.
test.each([
  [1, [3, 4, 5, 6], []],
  [3, [6], [2, 1]],
  [4, [6, 7], [5]],
  [98, [], []],
])('who is in group %i, and which groups it is in', (groupId, userIds, outerIds) => {
  expect(resolveUserIdsForGroups({ groupIds: [groupId], availableGroups: groups })).toEqual(userIds)
  // In the cycle of 4 and 5 the walk comes back to 4, which is left out of its own result.
  expect(resolveGroupMembershipsForGroup({ groupId, groups })).toEqual(outerIds)
})

// biome-ignore format: a table
test.each<[string, Pick<Access, 'userId' | 'groupId' | 'provider' | 'roleId'>[], number]>([
  ['his own before a stronger group', [{ groupId: 3, roleId: 'listAdmin' }, { userId: 6, roleId: 'readOnlyListUser' }], 1],
  ['the stronger group', [{ groupId: 1, roleId: 'readOnlyListUser' }, { groupId: 4, roleId: 'listUser' }], 1],
  ['of equal groups the older one', [{ groupId: 4, roleId: 'listUser' }, { groupId: 1, roleId: 'listUser' }], 1],
  ['a role that nobody knows last', [{ groupId: 1, roleId: 'gone' }, { groupId: 4, roleId: 'readOnlyListUser' }], 1],
  ['no link, and no unknown group', [{ provider: 'public', roleId: 'listUser' }, { groupId: 98, roleId: 'listUser' }], -1],
])('the access that counts: %s', (_case, accesses, counting) => {
  // Person 6 is in group 1 only through 3. With -1 nobody is returned, so both sides below are
  // undefined.
  const [user] = resolveUsersForAccesses({ accesses, availableUsers: [{ id: 6 }], availableGroups: groups })
  expect(user?.access).toBe(accesses[counting])
})

test('somebody reaches the lists that name him or his groups, and those that let in the people of his workspaces', () => {
  const reached = resolveWorkspacesAndListsForUser({
    userId: 6,
    groups,
    workspaces: [{ id: 1 }, { id: 2 }],
    lists: [0, 1, 0].map((visibility, id) => ({ id, workspaceId: 1, visibility })),
    accesses: [
      { accessType: 'Workspace', workspaceId: 1, groupId: 1, roleId: 'workspaceUser' },
      { accessType: 'Workspace', workspaceId: 2, userId: 3, roleId: 'workspaceAdmin' },
      { accessType: 'List', listId: 0, userId: 6, roleId: 'readOnlyListUser' },
      { accessType: 'List', listId: 0, groupId: 5, roleId: 'listUser' },
    ],
  })
  // List 0 takes the group's role, as 26 permissions beat 8: here a personal access has no
  // precedence. List 1 inherits from workspace 1. Arrays must match in length, so this also proves
  // that list 2 and workspace 2 are absent.
  expect(reached).toMatchObject({
    workspaces: [{ id: 1, roleId: 'workspaceUser' }],
    lists: [
      { id: 0, roleId: 'listUser' },
      { id: 1, roleId: 'workspaceUser' },
    ],
  })
})
