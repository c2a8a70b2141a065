import { expect, test } from 'vitest'
import type { OrganizationResources } from '#contract/organizations'
import { placesOfGroup } from './groups/places-of-group'
import { findProblem, guessColumns, readColumns, readUsers } from './rules/read-users'

test.each([
  [
    'found by its headings',
    [
      ['Email', 'Full name'],
      ['ada@example.org', 'Ada'],
    ],
    true,
    undefined,
  ],
  ['broken by a short row', [['Email', 'Name'], []], true, 'ORGANIZATION_USER_IMPORT_FILE_CONTAINS_INVALID_EMAILS'],
  [
    'twice, in other letters',
    [
      ['Email', 'Name'],
      ['ada@example.org', 'Ada'],
      ['ADA@example.org ', 'Ada'],
    ],
    true,
    'ORGANIZATION_USER_IMPORT_FILE_CONTAINS_DUPLICATE_EMAILS',
  ],
])('people out of a table: %s', (_case, rows, hasHeader, problem) => {
  const { email, name } = guessColumns(readColumns(rows, hasHeader, String))
  if (!email || !name) throw new Error('A column was not found')
  expect(findProblem(readUsers(rows, hasHeader, email, name))).toBe(problem)
})

test('a group reaches what it, an outer group or the open folders around are let into', () => {
  const group = (id: number, subgroupIds: number[]) => ({ id, subgroupIds, userIds: [] })
  const access = (groupId: number, accessType: string, id: number, roleId: string) => ({
    groupId,
    accessType,
    roleId,
    ...(accessType === 'List' ? { listId: id } : { workspaceId: id }),
  })
  const resources = {
    groups: [group(1, []), group(2, [1]), group(3, [])],
    accesses: [
      access(2, 'Workspace', 10, 'workspaceUser'),
      access(1, 'List', 22, 'listAdmin'),
      access(3, 'List', 23, 'listAdmin'),
    ],
    workspaces: [
      { id: 10 },
      { id: 11 },
      { id: 12, parentWorkspaceId: 10 },
      { id: 13, parentWorkspaceId: 12, visibility: 0 },
    ],
    lists: [
      { id: 20, workspaceId: 10, visibility: 1 },
      { id: 21, workspaceId: 10, visibility: 0 },
      { id: 22, workspaceId: 11, visibility: 0 },
      { id: 23, workspaceId: 11, visibility: 1 },
      { id: 24, workspaceId: 12, visibility: 1 },
      { id: 25, workspaceId: 13, visibility: 1 },
    ],
  } as unknown as OrganizationResources
  const { workspaces, lists } = placesOfGroup({ id: 1 }, resources)
  expect(workspaces).toMatchObject([
    { id: 10, roleId: 'workspaceUser' },
    { id: 12, roleId: 'workspaceUser' },
  ])
  expect(lists).toMatchObject([
    { id: 20, roleId: 'workspaceUser' },
    { id: 22, roleId: 'listAdmin' },
    { id: 24, roleId: 'workspaceUser' },
  ])
})
