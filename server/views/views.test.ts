import { expect, test } from 'vitest'
import type { User } from '#contract/users'
import { toValue } from '#shared/entries/rules'
import type { FilterTree } from '#shared/filters/filter-tree'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { Translation } from '../belongings/translation'
import { readElements } from '../elements/elements'
import { openList } from '../lists/testing'
import { copyViewsOfList } from './copy-views'

async function open() {
  const opened = await openList()
  const user = (await opened.ask('GET auth/currentuser')) as User
  return { ...opened, user, act: opened.runtime.actAs({ user }) }
}

test.each([
  ['has subentries the other way round', 'taskList'],
  ['has no field for subentries', 'database'],
])('a former mind map becomes the tree of a list that %s', async (_case, resourceType) => {
  const { act, ask, workspaceId, runtime } = await open()
  const listId = (await act('CREATE_LIST', {}, { workspaceId, name: 'Plans', resourceType })).id as number
  const [trip, tent, pegs, loose] = Array.from({ length: 4 }, createUUID) as [string, string, string, string]
  await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: [tent, pegs, loose, trip].map(uuid => ({ uuid })) })
  const present = readElements(runtime.database, listId).find(({ resourceRole }) => resourceRole === 'subtasks')
  if (present) await act('UPDATE_LIST_ENTRY', { listId, uuid: tent }, toValue(`${present.uuid}_references`, [trip]))
  const root = {
    id: 'root',
    children: [
      {
        id: 'a',
        offset: { x: -300, y: 5 },
        branchColor: '#43bfff',
        children: [
          { id: 'note', offset: { x: -200, y: 1 }, children: [{ id: 'c', offset: { x: -100, y: 2 } }] },
          { id: 'b', offset: { x: 250, y: 3 }, children: [{ id: 'again', offset: { x: 9, y: 9 } }] },
        ],
      },
    ],
  }
  const mindmapData = {
    mindmapDocument: { mindmap: { root } },
    nodeIdToEntryUuidMap: { a: trip, b: tent, c: pegs, again: trip },
  }
  await act(
    'CREATE_LIST_ELEMENT',
    { listId, uuid: createUUID() },
    { name: 'Map', elementcategory: 17, elementData: { mindmapData } },
  )
  const view = { listId, uuid: createUUID() }
  await act('CREATE_LIST_VIEW', view, { type: viewTypes.MINDMAP })

  const { mindmapView, subentriesElement } = await act('MIGRATE_MINDMAP_VIEW', view, {})
  expect(mindmapView).toMatchObject({
    type: viewTypes.MINDMAP_V2,
    settings: {
      subentriesElementShortId: subentriesElement.shortId,
      // What hangs on a mere note keeps its place on the map.
      nodePositions: { [trip]: { x: -300, y: 5 }, [pegs]: { x: -300, y: 3 }, [tent]: { x: 250, y: 3 } },
      branchColors: { [trip]: '#43bfff' },
    },
  })
  const entries = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: listId })
  const read = (uuid: string) => {
    const entry = entries.find(each => each.uuid === uuid)
    return [
      entry?.[`${subentriesElement.uuid}_references`] ?? [],
      entry?.[`${subentriesElement.uuid}_parents`] ?? [],
      Boolean(entry?.[`${subentriesElement.uuid}_connected`]),
    ]
  }
  expect([trip, pegs, tent, loose].map(read)).toEqual([
    [[pegs, tent], [], true],
    [[], [trip], true],
    [[], [trip], true],
    [[], [], false],
  ])
})

test('what stood in the middle of a former map comes right below the box for the list, with both of its sides', async () => {
  const { act, listId } = await open()
  const middle = createUUID()
  const left = createUUID()
  await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: [{ uuid: middle }, { uuid: left }] })
  const mindmapData = {
    mindmapDocument: { mindmap: { root: { id: 'root', children: [{ id: 'a', offset: { x: -300, y: 5 } }] } } },
    nodeIdToEntryUuidMap: { root: middle, a: left },
  }
  const field = { name: 'Map', elementcategory: 17, elementData: { mindmapData } }
  await act('CREATE_LIST_ELEMENT', { listId, uuid: createUUID() }, field)
  const view = { listId, uuid: createUUID() }
  await act('CREATE_LIST_VIEW', view, { type: viewTypes.MINDMAP })
  const { mindmapView } = await act('MIGRATE_MINDMAP_VIEW', view, {})
  expect(mindmapView.settings.nodePositions).toEqual({ [middle]: { x: 0, y: 100 }, [left]: { x: -300, y: 5 } })
})

test('the views of a copy speak of its own fields, categories and filters', async () => {
  const { act, ask, user, listId, workspaceId, runtime, field, stages } = await open()
  const { database } = runtime
  const targetListId = (await act('CREATE_LIST', {}, { workspaceId, name: 'Copy', resourceType: 'taskList' }))
    .id as number
  const stage = field('stage')
  const copied = readElements(database, targetListId)[1] as ReturnType<typeof field>
  const copiedDone = copied.elementData?.predefinedCategories?.[2]?.id as number
  const settingsOf = ({ id, uuid }: typeof stage, done: number, filterId: unknown, node: string) => ({
    [uuid]: { width: '90px' },
    orderBy: [{ column: `${uuid}_categories` }],
    filter: { AND: { TERMS: [{ elementId: id, filterCategories: [done] }] } },
    frozenColumnCount: stage.id,
    nodePositions: { [node]: { x: 1, y: 2 } },
    filterId,
  })
  const tent = createUUID()
  const copyOfTent = createUUID()
  const filter = await act('CREATE_LIST_FILTER', { listId, uuid: createUUID() }, { name: 'Done' })
  await act(
    'CREATE_LIST_VIEW',
    { listId, uuid: createUUID() },
    { type: viewTypes.KANBAN, settings: settingsOf(stage, stages[2], filter.id, tent) },
  )

  const translation = new Translation()
  translation.name(stage.uuid, copied.uuid)
  translation.name(tent, copyOfTent)
  translation.add('field', stage, copied)
  translation.add('category', { id: stages[2] }, { id: copiedDone })
  const copy = { sourceListId: listId, targetListId, elements: [[stage, copied] as const], translation }
  copyViewsOfList({ database, caller: { user }, now: new Date().toISOString() }, copy)
  const there = { listAllId: targetListId }
  const [copiedFilter] = await ask('GET users/me/lists/:listAllId/filters', there)
  const board = (await ask('GET users/me/lists/:listAllId/views', there)).find(({ type }) => type === viewTypes.KANBAN)
  expect(board?.settings).toEqual(settingsOf(copied, copiedDone, copiedFilter?.id, copyOfTent))
})

test('a list opens with the view that was chosen for it, unless somebody has found another', async () => {
  const { ask, list, share } = await open()
  const firstOf = async (caller: typeof ask) =>
    (await caller('GET users/me/lists/:listAllId/views/preferred', list)).type
  expect(await firstOf(ask)).toBe(viewTypes.TABLE)
  await ask('PUT lists/:listAllId', { defaultViewModus: viewTypes.KANBAN }, list)
  const { ask: asJonas } = await share('jonas', 'readOnlyListUser')
  expect([await firstOf(asJonas), await firstOf(ask)]).toEqual([viewTypes.KANBAN, viewTypes.TABLE])
  await ask('POST lists/:listAllId/views', { uuid: createUUID(), type: viewTypes.FORM, isPublic: true }, list)
  const { ask: asWriter } = await share('amira', 'writeOnlyListUser')
  expect(await firstOf(asWriter)).toBe(viewTypes.FORM)
})

test('a view goes on with the terms of a saved filter that its readers can read no more', async () => {
  const { act, ask, share, listId, list, field } = await open()
  const filterTree: FilterTree = {
    AND: { TERMS: [{ elementId: field('title').id, modus: 'contains', text: 'print' }] },
  }
  const byTerms = { filter: filterTree, filterId: null }
  for (const [change, inPrivateView] of [
    [{ isPublic: false, filterTree: {} }, undefined],
    [undefined, byTerms],
  ] as const) {
    const address = { listId, uuid: createUUID() }
    const { id } = await act('CREATE_LIST_FILTER', address, { name: 'Print', isPublic: true, filterTree })
    const settings = { filter: null, filterId: id }
    const views = [true, false].map(isPublic => ({ uuid: createUUID(), type: viewTypes.KANBAN, isPublic, settings }))
    for (const view of views) await ask('POST lists/:listAllId/views', view, list)
    await (change ? act('UPDATE_LIST_FILTER', address, change) : act('DEPRECATE_LIST_FILTER', address, {}))
    const saved = await ask('GET users/me/lists/:listAllId/views', list)
    const found = views.map(({ uuid }) => saved.find(view => view.uuid === uuid)?.settings)
    expect(found).toMatchObject([byTerms, inPrivateView ?? settings])
  }

  // A private one is known to its maker only. Others can name its number all the same.
  const address = { listId, uuid: createUUID() }
  const { id } = await act('CREATE_LIST_FILTER', address, { name: 'Mine', filterTree })
  const jonas = await share('jonas', 'listUser')
  const settings = { filter: null, filterId: id }
  const views = [ask, jonas.ask].map(askAs => ({ askAs, uuid: createUUID() }))
  for (const { askAs, uuid } of views)
    await askAs('POST lists/:listAllId/views', { uuid, type: viewTypes.KANBAN, settings }, list)
  await act('DEPRECATE_LIST_FILTER', address, {})
  const read = async ({ askAs, uuid }: (typeof views)[number]) =>
    (await askAs('GET users/me/lists/:listAllId/views', list)).find(view => view.uuid === uuid)?.settings
  expect(await Promise.all(views.map(read))).toMatchObject([byTerms, settings])
})

test('all views of a list together hold only so much, and those that are there can still be changed', async () => {
  const { act, ask, listId, list } = await open()
  const settings = { note: 'n'.repeat(3_900_000) }
  const create = () => act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, { type: viewTypes.TABLE, settings })
  const { uuid } = await create()
  await create()
  await expect(create()).rejects.toMatchObject({ key: 'API_LIMIT_EXCEEDED' })
  await act('UPDATE_LIST_VIEW', { listId, uuid }, { name: 'Long' })
  const views = await ask('GET users/me/lists/:listAllId/views', list)
  expect(views.find(view => view.uuid === uuid)).toMatchObject({ name: 'Long', settings })
})

test('whoever may not see a field does not read what filters ask of it, and leaves that in what they change', async () => {
  const { act, ask, list, field, share, workspaceId } = await open()
  const byTitle = { elementId: field('title').id, text: 'Order', modus: 'contains' }
  const byNotes = { elementId: field('notes').id, text: 'dismissal', modus: 'contains' }
  const blurred = { elementId: field('notes').id }
  const build = (notes: object) => ({ AND: { TERMS: [byTitle, notes], OR: { TERMS: [notes] } } }) as FilterTree
  const filter = build(byNotes)
  const widget = { uuid: createUUID(), type: 'number' }
  const settingsOf = (tree: FilterTree) => ({ filter: tree, widgets: [{ ...widget, settings: { filterTree: tree } }] })
  const shared = { uuid: createUUID(), type: viewTypes.TABLE, isPublic: true, settings: settingsOf(filter) }
  const { id } = await ask('POST lists/:listAllId/views', shared, list)
  const saved = { uuid: createUUID(), name: 'Orders', isPublic: true, filterTree: filter }
  await ask('POST users/me/lists/:listAllId/filters', saved, list)

  const elementRestrictions = { mode: 'denyList', elementIds: [field('notes').id] }
  const jonas = await share('jonas', 'listUser', { elementRestrictions })
  const read = async (askAs: typeof ask) =>
    (await askAs('GET users/me/lists/:listAllId/views', list)).find(view => view.id === id)?.settings
  const shown = settingsOf(build(blurred))
  expect(await read(jonas.ask)).toEqual(shown)
  const [seenFilter] = await jonas.ask('GET users/me/lists/:listAllId/filters', list)
  expect(seenFilter?.filterTree).toEqual(build(blurred))

  const atView = { ...list, viewAllId: shared.uuid }
  const change = (settings: object) => jonas.ask('PUT lists/:listAllId/views/:viewAllId', { settings }, atView)
  expect((await change({ ...shown, rows: 2 })).settings).toEqual({ ...shown, rows: 2 })
  expect(await read(ask)).toEqual({ ...settingsOf(filter), rows: 2 })
  await change({ ...shown, filter: null })
  expect(await read(ask)).toEqual({ ...settingsOf(filter), filter: { AND: { TERMS: [byNotes] } } })
  const copy = await jonas.ask('POST lists/:listAllId/views/:viewAllId/copy', {}, atView)
  // Nobody would understand a condition without a value there.
  expect(copy.settings).toMatchObject({ widgets: [{ settings: { filterTree: { AND: { TERMS: [byTitle] } } } }] })
  expect(copy.settings.filter).toEqual({})

  const byOther = { ...byTitle, text: 'Invoice' }
  await ask(
    'PUT lists/:listAllId/views/:viewAllId',
    { settings: { filter: { OR: { TERMS: [byTitle, byNotes] } } } },
    atView,
  )
  await change({ filter: { OR: { TERMS: [byOther] } } })
  expect((await read(ask))?.filter, 'an alternative goes on being one').toEqual({ OR: { TERMS: [byOther, byNotes] } })

  const folder = { workspaceAllId: workspaceId }
  await ask(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceUser' },
    folder,
  )
  const inFolder = { workspaceId, uuid: createUUID() }
  const dashboard = { type: viewTypes.USER_WIDGETS, isPublic: true, settings: settingsOf(filter) }
  await act('CREATE_WORKSPACE_VIEW', inFolder, dashboard)
  const readShared = async (askAs: typeof ask) =>
    (await askAs('GET workspaces/:workspaceAllId/views', folder)).find(({ uuid }) => uuid === inFolder.uuid)?.settings
  expect(await readShared(jonas.ask)).toEqual(shown)
  expect(await readShared(ask)).toEqual(settingsOf(filter))
})
