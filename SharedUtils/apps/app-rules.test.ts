import { expect, test } from 'vitest'
import type { List, Workspace } from '#contract/lists'
import {
  canTransferListToApp,
  canTransferWorkspaceToApp,
  filterWorkspacesWithListsForApp,
  getAppProtocolFromHostname,
  getMigratableListTypesForApp,
  getTranslateValues,
} from './app-rules'
import type { AppType } from './apps'

const aWorkspace = (id: number, resourceType: string, lists: readonly string[] = [], more: Partial<Workspace> = {}) =>
  ({
    id,
    resourceType,
    parentWorkspaceId: null,
    ownerAppType: 'recruiting',
    lists: lists.map(type => ({ name: type, resourceType: type }) as List),
    ...more,
  }) as Workspace

const workspaces = [
  aWorkspace(1, 'folder', ['taskList', 'database', 'jobs']),
  aWorkspace(2, 'folder', ['jobs']),
  // Holds nothing of its own but the next one.
  aWorkspace(3, 'folder', ['jobs']),
  aWorkspace(4, 'viewContainer', [], { parentWorkspaceId: 3 }),
  aWorkspace(5, 'notebook', ['notesList', 'database']),
  aWorkspace(6, 'folder', [], { ownerAppType: 'forms' }),
  aWorkspace(7, 'groupChat', ['taskList']),
  aWorkspace(8, 'agency', ['jobs']),
]
test.each<[AppType, Record<number, string[]>]>([
  ['base', { 1: ['taskList', 'database'], 3: [], 4: [], 7: ['taskList'] }],
  ['todos', { 1: ['taskList'] }],
  ['forms', { 1: ['database'], 6: [] }],
  ['quillbrook', { 5: ['notesList', 'database'] }],
])('%s shows the workspaces and lists that it can handle', (appType, shown) => {
  const found = filterWorkspacesWithListsForApp({ appType, workspaces })
  expect(Object.fromEntries(found.map(({ id, lists }) => [id, lists?.map(({ name }) => name)]))).toEqual(shown)
})

test.each<[owner: AppType | undefined, listType: string, target: AppType, isPossible: boolean]>([
  ['todos', 'taskList', 'base', true],
  ['todos', 'notesList', 'base', false],
  ['base', 'taskList', 'todos', false],
  [undefined, 'taskList', 'base', false],
  ['quillbrook', 'taskList', 'base', false],
  ['recruiting', 'taskList', 'base', false],
])('a list of %s, a %s, can be handed over to %s: %s', (ownerAppType, resourceType, targetAppType, isPossible) => {
  expect(canTransferListToApp({ list: { ownerAppType, resourceType }, targetAppType })).toBe(isPossible)
})
test('a workspace goes where its kind is known', () => {
  const canGo = (resourceType: string) =>
    canTransferWorkspaceToApp({ workspace: { ownerAppType: 'chat', resourceType }, targetAppType: 'base' })
  expect([canGo('groupChat'), canGo('notebook')]).toEqual([true, false])
})

test('lists are converted to what the app shows', () => {
  const typesFor = (appType: AppType, resourceType: string) =>
    getMigratableListTypesForApp({ appType, list: { resourceType } })
  expect([typesFor('base', 'database'), typesFor('todos', 'project'), typesFor('base', 'jobs')]).toEqual([
    ['taskList', 'project', 'database'],
    ['taskList'],
    [],
  ])
})

const names = { name: 'Cars', itemName: 'Car', itemNamePlural: 'Cars' }
test.each<[AppType, Partial<List> | undefined, object]>([
  ['base', undefined, { entryType: 'entry', listType: 'database', workspaceType: 'folder' }],
  [
    'chat',
    { name: 'Cars', resourceType: 'database' },
    { entryType: 'task', list: 'Cars', listType: 'database', workspaceType: 'groupChat' },
  ],
  [
    'base',
    { ...names, resourceType: 'taskList' },
    { entryType: 'task', list: 'Cars', listType: 'taskList', workspaceType: 'folder' },
  ],
  [
    'chat',
    { ...names, resourceType: 'database' },
    {
      entryType: 'custom',
      entryName: 'Car',
      entryNamePlural: 'Cars',
      list: 'Cars',
      listType: 'database',
      workspaceType: 'groupChat',
    },
  ],
])('texts of %s call the entries of %o %o', (appType, list, values) => {
  expect(getTranslateValues({ appType, list: list as List })).toEqual(values)
})

test.each([
  ['App.Tavrik-2.Example', 'apptavrik'],
  ['localhost', 'localhost'],
  ['192.168.0.1', ''],
])('the protocol for %s is "%s"', (hostname, protocol) => expect(getAppProtocolFromHostname(hostname)).toBe(protocol))
