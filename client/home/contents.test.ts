import { expect, test } from 'vitest'
import type { Workspace } from '#contract/lists'
import { aList } from '#shared/entries/testing'
import { greetingAt } from '#shared/formats/greetings'
import { childrenByParent, contentsOf, findFolders, findOutsideFolders } from './contents'

const aWorkspace = (
  id: number,
  name: string,
  parentWorkspaceId: number | null,
  lists: Record<string, string> = {},
  resourceType = 'folder',
): Workspace => ({
  id,
  uuid: name,
  name,
  parentWorkspaceId,
  resourceType,
  visibility: 1,
  lists: Object.entries(lists).map(([name, resourceType]) => aList({ name, resourceType, description: 'hidden' })),
})
const studio = aWorkspace(1, 'Studio', null, {
  Invoices: 'database',
  Hiring: 'taskList',
  Website: 'project',
  Jobs: 'jobs',
})
const all = [
  studio,
  aWorkspace(2, 'Plan', 1, {}, 'document'),
  aWorkspace(3, 'Clients', 1, { 'Old invoices': 'database', Leads: 'database' }),
  aWorkspace(4, 'Spare', null),
  aWorkspace(5, 'Shared alone', 99, { Menu: 'taskList' }),
  aWorkspace(6, 'Talk', 1, { 'Promised invoices': 'taskList' }, 'groupChat'),
]

test.each([
  ['no search: the top, and what lies in a folder out of sight', '', { Studio: 4, Spare: 0, 'Shared alone': 1 }],
  ['lists also in nested folders, but in no chat', ' INVOICES ', { Studio: 1, Clients: 1 }],
  ['a folder by its name, with all its lists', 'client', { Clients: 2 }],
  ['no folder without lists', 'spare', {}],
])('home shows %s', (_, query, expected) => {
  expect(Object.fromEntries(findFolders(all, query).map(({ name, lists }) => [name, lists?.length]))).toEqual(expected)
})

test('outside of the folders are those at the top, and those in a folder out of sight', () => {
  const atTop = aWorkspace(7, 'Agenda', null, {}, 'document')
  const shared = aWorkspace(8, 'Figures', 99, {}, 'viewContainer')
  const namesFor = (query: string) =>
    findOutsideFolders([...all, atTop, shared], query).flatMap(({ members }) => members.map(({ name }) => name))
  expect(namesFor('')).toEqual(['Figures', 'Agenda'])
  expect(namesFor('agen')).toEqual(['Agenda'])
})

test.each([
  [studio, '', ['folder: Clients', 'document: Plan', 'project: Website', 'taskList: Hiring', 'database: Invoices']],
  [studio, ' IN ', ['taskList: Hiring', 'database: Invoices']],
  [studio, 'hidden', []],
  [{ ...studio, resourceType: 'agency' }, 'b', ['agency: Jobs', 'project: Website']],
])('what lies in a workspace is grouped by kind: %#', (workspace, query, expected) => {
  const { workspaceGroups, listGroups } = contentsOf(workspace, childrenByParent(all), query)
  expect(
    [...workspaceGroups, ...listGroups].map(
      ({ resourceType, members }) => `${resourceType}: ${members.map(({ name }) => name)}`,
    ),
  ).toEqual(expected)
})

test('the greeting changes at 4, 12 and 17', () => {
  expect([3, 4, 11, 12, 16, 17].map(hour => greetingAt(hour).split('_')[1])).toEqual([
    'EVENING',
    'MORNING',
    'MORNING',
    'AFTERNOON',
    'AFTERNOON',
    'EVENING',
  ])
})
