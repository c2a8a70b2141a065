import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import type { AskAs } from '../testing'
import { openList } from './testing'

const readNames = async (ask: AskAs) =>
  (await ask('GET users/me/workspacesWithLists')).map(({ name, lists = [] }) => [name, ...lists.map(list => list.name)])

test('accesses reach inwards as far as workspaces and lists let them, and the nearest one decides', async () => {
  const { ask, workspaceId, list, share, signIn, signInSample } = await openList()
  const { uuid: userUUID } = await share('jonas')
  const jonas = signIn(signInSample('jonas'))
  const inner = await ask('POST workspaces', { name: 'Inner', parentWorkspaceId: workspaceId })
  await ask('POST workspaces/:workspaceAllId/lists', { name: 'Ours' }, { workspaceAllId: inner.id })
  const closed = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Mine', visibility: 0 },
    { workspaceAllId: workspaceId },
  )
  expect(await readNames(jonas)).toEqual([])

  await ask(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), userUUID, roleId: 'workspaceUser' },
    { workspaceAllId: workspaceId },
  )
  expect(await readNames(jonas)).toEqual([
    ['Team', 'Tasks'],
    ['Inner', 'Ours'],
  ])
  expect(await jonas('GET lists/:listAllId', { listAllId: closed.id })).toMatchObject({
    error: { code: 'C2' },
  })

  expect(await jonas('POST lists/:listAllId/entries', { uuid: createUUID() }, list)).toMatchObject({
    displayString: '',
  })
  await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID, roleId: 'readOnlyListUser' }, list)
  expect(await jonas('POST lists/:listAllId/entries', { uuid: createUUID() }, list)).toMatchObject({
    error: { code: 'A5' },
  })
})

test('the owner stays, others can leave by themselves, and hear at once when they come and go', async () => {
  const { ask, list, share, listen } = await openList()
  const { ask: jonas, accessUuid, uuid: userUUID, token } = await share('jonas', 'listAdmin')
  const { accesses } = await jonas('GET lists/:listAllId/accesses', list)
  const [owner] = accesses.map(({ uuid }) => ({ ...list, accessAllId: uuid })) as [
    { listAllId: number; accessAllId: string },
  ]
  expect(await jonas('DELETE lists/:listAllId/accesses/:accessAllId', owner)).toMatchObject({ error: { code: 'A5' } })
  expect(
    await jonas('PUT lists/:listAllId/accesses/:accessAllId', { roleId: 'readOnlyListUser' }, owner),
  ).toMatchObject({ error: { code: 'A5' } })
  expect(await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID }, list)).toMatchObject({
    error: { code: 'C14' },
  })
  expect(
    await ask(
      'PUT lists/:listAllId/accesses/:accessAllId',
      { roleId: 'listOwner' },
      { ...list, accessAllId: accessUuid },
    ),
  ).toMatchObject({
    error: { code: 'C21' },
  })

  const { heard } = await listen(token)
  await jonas('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: accessUuid })
  await expect.poll(() => heard).toContainEqual({ messagetype: 'sync', modelName: 'accesses' })
  expect(await readNames(jonas)).toEqual([])
})

test('what somebody does not know of a field stays, and new categories get their ids', async () => {
  const { ask, list, field } = await openList()
  const stage = { ...list, elementAllId: field('stage').uuid }
  const [todo, doing, done] = field('stage').elementData?.predefinedCategories ?? []
  const predefinedCategories = [
    { ...done, name: 'Finished', resourceRole: undefined },
    { name: 'Waiting', colorHex: '#000000' },
    { ...doing, deprecated_at: 'now' },
  ]
  const elements = await ask(
    'PUT lists/:listAllId/elements/:elementAllId',
    { elementData: { predefinedCategories } },
    stage,
  )
  expect(elements.find(({ uuid }) => uuid === stage.elementAllId)?.elementData?.predefinedCategories).toMatchObject([
    { id: done?.id, name: 'Finished', resourceRole: 'done', deprecated_at: null },
    { id: expect.any(Number), name: 'Waiting' },
    { id: doing?.id, deprecated_at: expect.stringMatching(/^\d{4}-/) },
    { id: todo?.id, name: 'To do' },
  ])
})

const hiddenUuid = createUUID()
test.each<[string, object, string]>([
  ['without a type', { elementcategory: 99 }, 'C21'],
  ['second tree', { elementcategory: 18 }, 'E3'],
  ['default of another form', { elementcategory: 2, businessData: { number: 'many' } }, 'C21'],
  [
    'references into a list that is not there for the person',
    { elementcategory: 16, elementData: { childListUUID: hiddenUuid } },
    'C2',
  ],
])('a field %s is refused', async (_case, given, code) => {
  const { ask, list, signIn, signInSample } = await openList()
  const jonas = signIn(signInSample('jonas'))
  const { id } = await jonas('POST workspaces', { name: 'Private' })
  await jonas('POST workspaces/:workspaceAllId/lists', { name: 'Hidden', uuid: hiddenUuid }, { workspaceAllId: id })
  expect(
    await ask(
      'POST lists/:listAllId/elements',
      [{ uuid: createUUID(), name: 'New', elementcategory: 1, ...given }],
      list,
    ),
  ).toMatchObject({
    error: { code },
  })
})

test('fields are moved, archived and brought back, the title is not', async () => {
  const { ask, list, field } = await openList()
  const named = (role: string) => ({ ...list, elementAllId: field(role).uuid })
  const order = await ask(
    'PUT lists/:listAllId/elements/sort',
    { toSortId: field('notes').id, beforeAnchorId: -1 },
    list,
  )
  expect(order.map(({ name, sortOrder }) => [name, sortOrder]).slice(0, 2)).toEqual([
    ['Notes', 0],
    ['Title', 1],
  ])
  expect(await ask('DELETE lists/:listAllId/elements/:elementAllId', named('title'))).toMatchObject({
    error: { code: 'E3' },
  })
  expect(
    (await ask('DELETE lists/:listAllId/elements/:elementAllId', named('notes'))).map(({ name }) => name),
  ).not.toContain('Notes')
  expect(await ask('GET lists/:listAllId/deprecated-elements', list)).toMatchObject([{ name: 'Notes' }])
  expect(await ask('PUT lists/:listAllId/elements/:elementAllId/restore', named('notes'))).toMatchObject({
    name: 'Notes',
    deprecated_at: null,
  })
})
