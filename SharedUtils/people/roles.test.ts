/*
 * Guards the table of roles and permissions against unnoticed changes, then checks the lookups
 * built on it: permission checks with "and" and "or", and the order of list roles. Whoever adds a
 * permission or gives it to a role has to adjust the numbers here.
 */
import { expect, test } from 'vitest'
import { findRole, getRolesOf, hasPermissions, permissions, type RoleId, roles } from './roles'

test('each role holds as many permissions as it should, none of them twice', () => {
  // Typed by `RoleId`, so a new role does not compile until its number is given.
  const expected: Record<RoleId, number> = {
    listOwner: 46,
    listAdmin: 41,
    listUser: 26,
    listContributor: 25,
    commentOnlyListUser: 11,
    writeOnlyListUser: 6,
    readOnlyListUser: 8,
    workspaceOwner: 66,
    workspaceAdmin: 64,
    workspaceUser: 34,
    workspaceContributor: 33,
    commentOnlyWorkspaceUser: 18,
    readOnlyWorkspaceUser: 12,
    organizationOwner: 31,
    organizationAdmin: 31,
    organizationUser: 5,
    organizationEditor: 2,
    readOnlyOrganizationUser: 1,
    oauthClientOwner: 0,
  }
  expect(Object.keys(permissions)).toHaveLength(102)
  expect(Object.fromEntries(Object.values(roles).map(role => [role.id, new Set(role.permissions).size]))).toEqual(
    expected,
  )
  // The set above ignores duplicates, this length does not; only when both agree is no permission
  // listed twice.
  expect(Object.values(roles).filter(role => role.permissions.length !== expected[role.id])).toEqual([])
})

// Asking for nothing is still refused without a known role. "constructor" is a name that every
// plain object inherits, so a careless lookup would find something there.
test.each([
  ['a commenter', 'commentOnlyListUser', ['getListEntries', 'createListActivities'], 'and', true],
  ['a commenter who would write', 'commentOnlyListUser', ['getListEntries', 'createListEntries'], 'and', false],
  ['a commenter who would do either', 'commentOnlyListUser', ['getListEntries', 'createListEntries'], 'or', true],
  ['who only writes, and would read', 'writeOnlyListUser', ['getListEntries'], 'and', false],
  ['the owner of the workspace, who would delete a list', 'workspaceOwner', ['deleteList'], 'and', false],
  ['somebody without a role, asked for nothing', undefined, [], 'and', false],
  ['a role that does not exist', 'constructor', [], 'and', false],
] as const)('%s', (_case, roleId, wanted, operator, expected) => {
  expect(hasPermissions(roleId, wanted, operator)).toBe(expected)
})

test('the roles of a list come in the order in which people choose', () => {
  const sortOrders = getRolesOf('list').map(role => role.sortOrder)
  expect(sortOrders).toEqual([1, 2, 3, 4, 5, 6, 7])
  expect(findRole('listOwner')?.translateId).toBe('ROLES.LIST_OWNER')
})
