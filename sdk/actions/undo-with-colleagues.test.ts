/** Whoever takes something back takes back their own part of what is there now, whichever road they go. */
import { sortBy } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import { type EntryValues, sortOrderOf } from '#contract/entries'
import type { Group } from '#contract/groups'
import type { ListElement } from '#contract/lists'
import { archive, constant } from '#shared/automations/testing'
import { toBase64 } from '#shared/documents/base64'
import { openText } from '#shared/documents/testing'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { listViewModi } from '#shared/views/view-types'
import type { AnyAction } from '../interfaces'
import { openTeam } from '../testing/team'

test('what somebody made stays when others have worked on it, and goes when they have only moved it', async () => {
  const { mara, jonas, title, field, list, listId, create, byJonas, undo, read, told, act } = await openTeam()
  const notes = `${field('notes').uuid}_text` as const
  const at = (entryAllId: string) => ({ ...list, entryAllId })
  const ways: Record<string, (uuid: string) => Promise<unknown>> = {
    writes: uuid => byJonas(uuid, toValue(notes, 'Ask Ana')),
    comments: uuid =>
      jonas.ask(
        'POST users/me/lists/:listAllId/entries/:entryAllId/activities',
        { uuid: createUUID(), message: 'Look' },
        at(uuid),
      ),
    'adds a subtask': uuid =>
      jonas.ask(
        'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries',
        { uuid: createUUID(), ...toValue(title, 'Below') },
        { ...list, parentEntryAllId: uuid, elementAllId: field('subtasks').uuid },
      ),
  }
  for (const [way, work] of Object.entries(ways)) {
    const [uuid, action] = await create(`Jonas ${way}`)
    await work(uuid)
    await undo(action)
    expect([way, (await read(uuid)).deprecated_at ?? null, mara.find(uuid)?.deprecated_at ?? null]).toEqual([
      way,
      null,
      null,
    ])
  }
  expect(told()).toEqual(Object.keys(ways).map(() => 'CHANGED_SINCE'))

  const rows = ['A', 'B', 'C'].map(name => ({ uuid: createUUID(), ...toValue(title, name) }))
  const entries = { entries: rows }
  const pasted = await act({
    action: 'CREATE_LIST_ENTRIES_BULK',
    identifiers: { listId },
    payload: entries,
  } as AnyAction)
  await byJonas(rows[1]?.uuid as string, toValue(notes, 'Mine'))
  await undo(pasted)
  const areArchived = await Promise.all(rows.map(async ({ uuid }) => Boolean((await read(uuid)).deprecated_at)))
  expect(areArchived).toEqual([true, false, true])

  const [moved, made] = await create('Only moved')
  await jonas.ask('PUT lists/:listAllId/entries/:entryAllId/sort', { beforeAnchorUuid: null }, at(moved))
  await byJonas(moved, toValue(notes, 'By mistake'))
  await byJonas(moved, toValue(notes, ''))
  await undo(made)
  expect((await read(moved)).deprecated_at).toBeTruthy()

  // The same for what came back from the archive: what was done before does not count.
  await byJonas(moved, toValue(notes, 'In the archive'))
  await mara.catchUp()
  const restore = { action: 'RESTORE_LIST_ENTRY', identifiers: { listId, uuid: moved }, payload: {} } as const
  const restored = await act(restore)
  await undo(restored)
  expect((await read(moved)).deprecated_at).toBeTruthy()
  const again = await act(restore)
  await byJonas(moved, toValue(notes, 'Go on'))
  await undo(again)
  expect((await read(moved)).deprecated_at ?? null).toBe(null)
  mara.end()
})

test('what a colleague has archived stays so when somebody takes their own archiving back', async () => {
  const { mara, jonas, create, undo, read, told, act, list, listId } = await openTeam()
  const archiving = (...uuids: [string, ...string[]]): AnyAction[] => [
    { action: 'DEPRECATE_LIST_ENTRY', identifiers: { listId, uuid: uuids[0] }, payload: {} },
    { action: 'DEPRECATE_LIST_ENTRIES', identifiers: { listId }, payload: { listEntryUuids: uuids } },
  ]
  for (const way of [0, 1]) {
    for (const isFirst of [true, false]) {
      const [[uuid], [own]] = [await create('Both'), await create('Own')]
      const at = { ...list, entryAllId: uuid }
      const byJonas = () => jonas.ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, at)
      mara.setOnline(!isFirst)
      const archived = act(archiving(uuid, own)[way] as AnyAction)
      if (isFirst) await byJonas()
      mara.setOnline(true)
      const action = await archived
      if (!isFirst) {
        await jonas.ask('PUT lists/:listAllId/deprecated-entries/:entryAllId/restore', at)
        await byJonas()
      }
      const known = told().length
      await undo(action)
      const areArchived = await Promise.all([uuid, own].map(async each => Boolean((await read(each)).deprecated_at)))
      expect([way, isFirst, ...areArchived, Boolean(mara.find(uuid)?.deprecated_at), told().slice(known)]).toEqual([
        way,
        isFirst,
        true,
        false,
        true,
        ['CHANGED_SINCE'],
      ])
    }
  }
  mara.end()
})

test('words that stay because a colleague went on in their paragraph are no undone ones', async () => {
  const { mara, create, act, byJonas, undo, read, told, field, listId } = await openTeam()
  const notes = `${field('notes').uuid}_text` as const
  const written = (text: string) => ({ ...toValue(notes, text), [`${notes}Type`]: 'html' }) as EntryValues
  for (const [theirs, left, notices] of [
    ['<p>Print it in blue. Ask Priya.</p>', '<p>Print it in blue. Ask Priya.</p>', ['CHANGED_SINCE']],
    ['<p>Print it in blue.</p><p>Ask Priya.</p>', '<p>Ask Priya.</p>', []],
  ] as const) {
    const [uuid] = await create('Poster')
    const payload = written('<p>Print it in blue.</p>')
    const change = await act({ action: 'UPDATE_LIST_ENTRY', identifiers: { listId, uuid }, payload } as AnyAction)
    await byJonas(uuid, written(theirs))
    const known = told().length
    await undo(change)
    expect([(await read(uuid))[notes], told().slice(known)]).toEqual([left, notices])
  }
  mara.end()
})

test('nobody is taken for a colleague whose own change was dropped before it was sent', async () => {
  const { mara, title, create, read, listId, told, ...opened } = await openTeam()
  const price = `${(await opened.addField('Number')).uuid}_number` as const
  const [uuid] = await create('Task 1')
  mara.setOnline(false)
  const write = async (name: string, number: number): Promise<string> => {
    const action = createUUID()
    const payload = { ...toValue(title, name), ...toValue(price, number) }
    await mara.optimisticState.dispatch({
      action: 'UPDATE_LIST_ENTRY',
      identifiers: { listId, uuid },
      payload,
      uuid: action,
    } as never)
    return action
  }
  const dropped = [await write('Title 1', 1), await write('Title 2', 2)]
  await write('Title 3', 3)
  for (const action of dropped) await mara.optimisticState.dropAction({ uuid: action })
  expect(mara.find(uuid)).toMatchObject({ [title]: 'Title 3', [price]: 3 })
  mara.setOnline(true)
  await mara.catchUp()
  expect(await read(uuid)).toMatchObject({ [title]: 'Title 3', [price]: 3 })
  expect(told()).toEqual([])
  mara.end()
})

test('lists, folders and fields stay where a colleague went on with them, or has archived them, too', async () => {
  const { mara, ask, jonas, act, undo, told, addField, list, listId } = await openTeam()
  const organizationId = (await ask('GET auth/currentuser')).organizationId as number
  const managing = { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationAdmin' }
  await ask('POST organizations/:organizationId/accesses', managing, { organizationId })
  const folder = await ask('POST workspaces', { name: 'Fair', organizationId })
  const inFolder = { workspaceAllId: folder.id }
  const stands = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Stands' }, inFolder)
  const minutes = await ask('POST workspaces', { name: 'Minutes', resourceType: 'document', organizationId })
  const text = openText()
  for (const { id: workspaceAllId } of [folder, minutes]) {
    const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceAdmin' }
    await ask('POST workspaces/:workspaceAllId/accesses', access, { workspaceAllId })
  }
  const field = await addField('Textfield')
  const filled = await addField('Number')
  const isIn = (records: readonly { id?: number }[], id: unknown) => records.some(each => each.id === id)
  const addEntry = (listAllId: number, values: object = {}) =>
    jonas.ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...values }, { listAllId })
  const byJonas = (action: object) =>
    jonas.ask('POST actions', { actions: [{ uuid: createUUID(), ...action }] } as never)
  const addView = () =>
    byJonas({
      action: 'CREATE_LIST_VIEW',
      identifiers: { listId: stands.id, uuid: createUUID() },
      payload: { type: listViewModi.TABLE, isPublic: true },
    })
  const ofField = ({ id, uuid }: ListElement, work: () => Promise<unknown>) => ({
    kind: 'LIST_ELEMENT',
    identifiers: { listId, uuid },
    work,
    isArchived: async () => !isIn(await ask('GET lists/:listAllId/elements', list), id),
    isHeld: () => mara.optimisticState.getData().get('LIST_ELEMENT', { listId, uuid })?.deprecated_at === null,
  })
  const ofList = (work: () => Promise<unknown>) => ({
    kind: 'LIST',
    identifiers: { id: stands.id },
    work,
    isArchived: async () => !isIn(await ask('GET workspaces/:workspaceAllId/lists', inFolder), stands.id),
    isHeld: () => Boolean(mara.optimisticState.getData().get('LIST', { id: stands.id })),
  })
  const ofFolder = (id: number, work: () => Promise<unknown>) => ({
    kind: 'WORKSPACE',
    identifiers: { id },
    work,
    isArchived: async () => isIn(await ask('GET users/me/deprecated-workspaces'), id),
    isHeld: () => Boolean(mara.optimisticState.getData().get('WORKSPACE', { id })),
  })
  const places = [
    ofList(() => addEntry(stands.id)),
    ofList(addView),
    ofFolder(folder.id, () => addEntry(stands.id)),
    ofFolder(folder.id, addView),
    ofField(field, async () => {
      const [entry] = await ask('POST lists/:listAllId/entries/filter', {}, list)
      await jonas.ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${field.uuid}_text`, createUUID()), {
        ...list,
        entryAllId: entry?.uuid as string,
      })
    }),
    ofField(filled, () => addEntry(listId, toValue(`${filled.uuid}_number`, 7))),
    ofField(filled, () =>
      byJonas({
        action: 'UPDATE_LIST_ELEMENT',
        identifiers: { listId, uuid: filled.uuid },
        payload: { description: createUUID() },
      }),
    ),
    ofFolder(minutes.id, () =>
      byJonas({
        action: 'UPDATE_DOCUMENT',
        identifiers: { workspaceId: minutes.id },
        payload: { update: toBase64(text.addLine('Welcome')) },
      }),
    ),
  ]
  await addEntry(listId)
  for (const { kind, identifiers, work, isArchived, isHeld } of places) {
    const changing = (way: string) => ({ action: `${way}_${kind}`, identifiers, payload: {} }) as AnyAction
    let known = told().length
    const look = async () => {
      const news = told().slice(known)
      known += news.length
      return [kind, await isArchived(), isHeld(), ...news]
    }

    await work()
    await undo(await act(changing('DEPRECATE')))
    expect(await look()).toEqual([kind, false, true])
    await byJonas(changing('DEPRECATE'))
    await undo(await act(changing('RESTORE')))
    expect(await look()).toEqual([kind, true, false])

    const restored = await act(changing('RESTORE'))
    await work()
    await undo(restored)
    expect(await look()).toEqual([kind, false, true, 'CHANGED_SINCE'])

    const archived = await act(changing('DEPRECATE'))
    await byJonas(changing('RESTORE'))
    await byJonas(changing('DEPRECATE'))
    await undo(archived)
    expect(await look()).toEqual([kind, true, false, 'CHANGED_SINCE'])
    await act(changing('RESTORE'))
  }
  mara.end()
})

test('what is taken back from the history of an entry leaves what others have done since', async () => {
  const { mara, jonas, field, addField, update, byJonas, create, read, undo, told, title, act, listId, list, ask } =
    await openTeam()
  const named = ['A', 'B'].map(name => ({ name, uuid: createUUID(), colorHex: '#ff0000' }))
  const labels = await addField('Categories', { multiple: true, predefinedCategories: named })
  const [a, b] = (labels.elementData?.predefinedCategories ?? []).map(({ id }) => id) as [number, number]
  const price = `${(await addField('Number')).uuid}_number` as const
  const related = await addField('References', { childListUUID: (await ask('GET lists/:listAllId', list)).uuid })
  const [tent] = await create('Tent')
  const [stage] = await create('Stage')
  const cases: [name: string, made: unknown, byColleague: unknown, left: unknown, isTold: boolean][] = [
    [`${field('assignments').uuid}_persons`, [mara.userId], [mara.userId, jonas.userId], [jonas.userId], false],
    [`${labels.uuid}_categories`, [a], [a, b], [b], false],
    [`${related.uuid}_references`, [tent], [tent, stage], [stage], false],
    [price, 2, 3, 3, true],
    [title, 'Call Ana', 'Call Ana today', 'Call today', false],
  ]
  for (const [name, made, byColleague, left, isTold] of cases) {
    const [uuid] = await create('Call')
    const before = (await read(uuid))[name as never] ?? (Array.isArray(made) ? [] : null)
    const withValue = (value: unknown) => ({ [name]: value }) as EntryValues
    await update(uuid, withValue(made))
    await byJonas(uuid, withValue(byColleague))
    const known = told().length
    await update(uuid, { ...withValue(before), base: { undoes: 'value', values: withValue(made) } })
    expect([name, (await read(uuid))[name as never], told().length > known]).toEqual([name, left, isTold])
  }

  // Steps of a checklist.
  const [uuid] = await create('Fair')
  const steps = (...texts: string[]) => [
    {
      uuid: '00000000-0000-4000-8000-000000000001',
      name: 'Steps',
      items: texts.map(text => ({ text: text.replace(' x', ''), checked: text.endsWith(' x') })),
    },
  ]
  const change = (payload: object) =>
    act({ action: 'UPDATE_CHECKLISTS_OF_LIST_ENTRY', identifiers: { listId, uuid }, payload } as AnyAction)
  await change(steps('Book', 'Pack'))
  await change(steps('Book x', 'Pack x', 'Order paint'))
  await change({ checklists: steps('Book', 'Pack'), base: { undoes: 'value', values: steps('Book x', 'Pack x') } })
  expect((await read(uuid)).checklists).toEqual(steps('Book', 'Pack', 'Order paint'))
  const packed = await change(steps('Book', 'Pack x', 'Order paint'))
  const byColleague = steps('Book x', 'Pack x', 'Order paint').map(each => ({ ...each, name: 'Before the fair' }))
  await jonas.ask('PUT lists/:listAllId/entries/:entryAllId/checklists', byColleague, { ...list, entryAllId: uuid })
  const known = told().length
  await undo(packed)
  expect([(await read(uuid)).checklists?.[0], told().slice(known)]).toEqual([
    { ...steps('Book x', 'Pack', 'Order paint')[0], name: 'Before the fair' },
    [],
  ])
  const ticked = await change(steps('Book x', 'Pack', 'Order paint'))
  await jonas.ask('PUT lists/:listAllId/entries/:entryAllId/checklists', [], { ...list, entryAllId: uuid })
  await undo(ticked)
  expect((await read(uuid)).checklists).toEqual([])

  // Where nobody else has written, the former words come back whole.
  const [own] = await create('One')
  for (const name of ['Two', 'Three']) await update(own, toValue(title, name))
  await update(own, { ...toValue(title, 'One'), base: { undoes: 'value', values: toValue(title, 'Two') } })
  expect((await read(own))[title]).toBe('One')
  mara.end()
})

test('lists, folders, views and places stay as a colleague has decided since, and that is said', async () => {
  const { mara, jonas, ask, act, create, undo, told, list, listId, workspaceId, field, attach } = await openTeam()
  const [spring, summer] = (await Promise.all(
    ['Spring', 'Summer'].map(async name => (await ask('POST workspaces', { name, parentWorkspaceId: workspaceId })).id),
  )) as [number, number]
  const view = (await ask('GET users/me/lists/:listAllId/views', list))[0] as { uuid: string }
  const [holder] = await create('With a file')
  const elementUuid = field('files').uuid
  const fileId = await attach(holder)
  const [parent, other, moved] = await Promise.all(['A', 'B', 'C'].map(async name => (await create(name))[0]))
  await mara.catchUp()
  const backgrounds = (await ask('GET backgrounds')).map(({ id }) => id) as [number, number, number]
  const elementAllId = field('subtasks').uuid
  const below = (uuid: unknown) => ({
    elementAllId,
    beforeAnchorAllId: uuid as string,
    targetDepth: 1,
    connected: null,
  })
  const [uuid, first, last] = [moved, parent, other] as [string, string, string]
  const widget = (x: number) => ({ uuid: holder, x })
  const question = (x: number) => ({ type: 'element', title: `Question ${x}` })
  const page = {
    key: 'page',
    title: '',
    text: null,
    submitButtonText: null,
    controls: [{ key: 'one', ...question(1) }],
  }
  const ofPieces: Record<string, (x: number) => object> = {
    'place of a widget': x => ({ changedWidgets: { [holder]: widget(x) }, seenWidgets: [widget(1)] }),
    'place on a map': x => ({ nodePositions: { [holder]: { x, y: 0 } } }),
    'title of a question': x => ({
      formChange: {
        start: [page],
        edits: [{ page: 'page', part: 'controls', key: 'one', values: question(x), changed: ['title'] }],
      },
    }),
  }
  const ofView = { ...list, viewAllId: view.uuid }
  for (const change of Object.values(ofPieces)) await ask('PUT lists/:listAllId/views/:viewAllId', change(1), ofView)
  await mara.catchUp()
  type Case = [name: string, own: AnyAction, byJonas: () => Promise<unknown>, read: () => Promise<unknown>]
  const cases: Case[] = [
    [
      'name of a list',
      { action: 'UPDATE_LIST', identifiers: { id: listId }, payload: { name: 'Fair' } },
      () => jonas.ask('PUT lists/:listAllId', { name: 'Trade fair' }, list),
      async () => (await ask('GET lists/:listAllId', list)).name,
    ],
    [
      'background of a list',
      { action: 'UPDATE_LIST_BACKGROUND', identifiers: { id: listId }, payload: { backgroundId: backgrounds[1] } },
      () => jonas.ask('PUT lists/:listAllId/background', { backgroundId: backgrounds[2] }, list),
      async () => (await ask('GET lists/:listAllId', list)).backgroundId,
    ],
    [
      'order of a view',
      {
        action: 'UPDATE_LIST_VIEW',
        identifiers: { listId, uuid: view.uuid },
        payload: { settings: { orderBy: ['title'] }, changedSettings: ['orderBy'] },
      },
      () =>
        jonas.ask(
          'PUT lists/:listAllId/views/:viewAllId',
          { settings: { orderBy: ['due'] }, changedSettings: ['orderBy'] },
          ofView,
        ),
      async () =>
        (await ask('GET users/me/lists/:listAllId/views', list)).find(each => each.uuid === view.uuid)?.settings
          .orderBy,
    ],
    ...Object.entries(ofPieces).map(
      ([name, change]): Case => [
        name,
        { action: 'UPDATE_LIST_VIEW', identifiers: { listId, uuid: view.uuid }, payload: change(2) },
        () => jonas.ask('PUT lists/:listAllId/views/:viewAllId', change(3), ofView),
        async () =>
          (await ask('GET users/me/lists/:listAllId/views', list)).find(each => each.uuid === view.uuid)?.settings,
      ],
    ),
    [
      'folder of a list',
      { action: 'MOVE_LIST_TO_WORKSPACE', identifiers: {}, payload: { listId, workspaceId: spring } },
      () => ask('PUT lists/:listAllId/move/:workspaceAllId', {}, { ...list, workspaceAllId: summer }),
      async () => (await ask('GET lists/:listAllId', list)).workspaceId,
    ],
    [
      'parent of a subtask',
      { action: 'UPDATE_PATH_OF_LIST_ENTRY', identifiers: { listId, uuid }, payload: below(first) },
      () => jonas.ask('PUT lists/:listAllId/entries/:entryAllId/path', below(last), { ...list, entryAllId: uuid }),
      async () =>
        (await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: uuid }))[
          `${elementAllId}_parents`
        ],
    ],
    [
      'who may open a list without signing in',
      { action: 'PUBLISH_LIST', identifiers: { id: listId }, payload: {} },
      () => jonas.ask('PUT lists/:listAllId/publish', { roleId: 'listUser' }, list),
      async () => (await ask('GET lists/:listAllId', list)).publicAccess?.roleId ?? null,
    ],
    [
      'name of a file',
      {
        action: 'UPDATE_LIST_ENTRY_FILE',
        identifiers: { listId, uuid: holder },
        payload: { elementUuid, fileId, updateParams: { fileName: 'Plan.txt' } },
      },
      () =>
        jonas.ask(
          'POST lists/:listAllId/elements/:elementAllId/files/:fileAllId',
          { updateParams: { fileName: 'Fair.txt' } },
          { ...list, elementAllId: elementUuid, fileAllId: fileId },
        ),
      async () => (await ask('GET files/:fileAllId/model', { fileAllId: fileId })).fileName,
    ],
    [
      'place in the manual order',
      { action: 'REORDER_LIST_ENTRY', identifiers: { listId, uuid: last }, payload: { beforeAnchorUuid: null } },
      () =>
        jonas.ask(
          'PUT lists/:listAllId/entries/:entryAllId/sort',
          { beforeAnchorUuid: first },
          { ...list, entryAllId: last },
        ),
      async () => (await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: last })).sortOrder,
    ],
  ]
  for (const [name, own, byJonas, read] of cases) {
    const before = await read()
    const taken = await act(own)
    await undo(taken)
    expect([name, await read()]).toEqual([name, before])
    const action = await act(own)
    await byJonas()
    const decided = await read()
    const known = told().length
    await undo(action)
    expect([name, await read(), told().slice(known)]).toEqual([name, decided, ['CHANGED_SINCE']])
  }
  mara.end()
})

test('what people put in order by hand stays where a colleague has put it since, and that is said', async () => {
  const { mara, ask, act, create, undo, told, list, listId, workspaceId, field } = await openTeam()
  const { id } = await ask('POST workspaces', { name: 'Fair', parentWorkspaceId: workspaceId })
  const inFair = { workspaceAllId: id }
  const names = ['A', 'B', 'C', 'D']
  async function makeEach<T>(make: (name: string, uuid: string) => Promise<T>): Promise<T[]> {
    const made: T[] = []
    for (const name of names) made.push(await make(name, createUUID()))
    return made
  }
  const makeList = (name: string) =>
    ask('POST workspaces/:workspaceAllId/lists', { name, resourceType: 'database' }, inFair)
  const lists = await makeEach(async name => (await makeList(name)).id)
  const folders = await makeEach(async name => (await ask('POST workspaces', { name, parentWorkspaceId: id })).id)
  const views = await makeEach(
    async (name, uuid) =>
      (await ask('POST lists/:listAllId/views', { uuid, name, type: 1, isPublic: true }, list)).uuid,
  )
  const fields = await makeEach(async (name, uuid) => {
    const elements = await ask('POST lists/:listAllId/elements', [{ uuid, name, elementcategory: 1 }], list)
    return elements.find(element => element.uuid === uuid)?.id
  })
  const elementAllId = field('subtasks').uuid
  const [parent] = await create('Parent')
  const below = { ...list, parentEntryAllId: parent, elementAllId }
  const subtasks = await makeEach(async (name, uuid) => {
    const subtask = { uuid, ...toValue(`${field('title').uuid}_text`, name) }
    await ask('POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries', subtask, below)
    return uuid
  })
  await mara.command('syncAllUserResources', undefined)
  await mara.load('VIEWS', 'load', { listId })

  const readNames = (places: readonly { name: string; sortOrder?: number }[] = []) =>
    sortBy(places, [({ sortOrder }) => sortOrder ?? 0]).flatMap(({ name }) => (names.includes(name) ? name : []))
  const move = (action: string, identifiers: object, ids: readonly unknown[]) => (moved: number, anchor: number) =>
    ({ action, identifiers, payload: { toSortId: ids[moved], beforeAnchorId: ids[anchor] } }) as AnyAction
  /** How one is put right behind another, and how they stand then. */
  const rows: [name: string, put: (moved: number, anchor: number) => AnyAction, read: () => Promise<string[]>][] = [
    [
      'lists',
      move('REORDER_LISTS_OF_WORKSPACE', { id }, lists),
      async () => readNames(await ask('GET workspaces/:workspaceAllId/lists', inFair)),
    ],
    [
      'folders',
      move('REORDER_WORKSPACES_OF_WORKSPACE', { id }, folders),
      async () =>
        readNames(
          await Promise.all(folders.map(workspaceAllId => ask('GET workspaces/:workspaceAllId', { workspaceAllId }))),
        ),
    ],
    [
      'views',
      (moved, anchor) => ({
        action: 'REORDER_LIST_VIEW',
        identifiers: { listId },
        payload: { toSortUuid: views[moved] as string, beforeAnchorUuid: views[anchor] as string },
      }),
      async () => readNames(await ask('GET users/me/lists/:listAllId/views', list)),
    ],
    [
      'fields',
      move('SORT_LIST_ELEMENT', { listId }, fields),
      async () => readNames(await ask('GET lists/:listAllId/elements', list)),
    ],
    [
      'subtasks',
      (moved, anchor) => ({
        action: 'UPDATE_PATH_OF_LIST_ENTRY',
        identifiers: { listId, uuid: subtasks[moved] as string },
        payload: { elementAllId, beforeAnchorAllId: subtasks[anchor] as string, targetDepth: 1 },
      }),
      async () => {
        const entry = await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: parent })
        return (entry[`${elementAllId}_references`] ?? []).map(uuid => names[subtasks.indexOf(uuid)] as string)
      },
    ],
  ]
  for (const [name, put, read] of rows) {
    const byColleague = (moved: number, anchor: number) =>
      ask('POST actions', { actions: [{ uuid: createUUID(), ...put(moved, anchor) }] })
    const known = told().length
    const first = await act(put(0, 2))
    await byColleague(3, 1)
    await undo(first)
    expect([name, await read(), told().slice(known)]).toEqual([name, ['A', 'B', 'D', 'C'], []])
    const second = await act(put(0, 1))
    await byColleague(0, 2)
    await undo(second)
    expect([name, await read(), told().slice(known)]).toEqual([name, ['B', 'D', 'C', 'A'], ['CHANGED_SINCE']])
  }
  mara.end()
})

test('settings of a field can be taken back, but for what a colleague has set up anew or uses by now', async () => {
  const { mara, jonas, ask, act, create, undo, told, list, listId, stages, field, byJonas } = await openTeam()
  const { uuid } = field('stage')
  const at = { ...list, elementAllId: uuid }
  const read = async () =>
    (await ask('GET lists/:listAllId/elements', list)).find(each => each.uuid === uuid) as ListElement
  const before = await read()
  const labelsOf = ({ elementData }: ListElement) => elementData?.predefinedCategories ?? []
  const seen = (element: ListElement) => [
    element.name,
    element.elementData?.multiple,
    ...labelsOf(element).flatMap(({ name, deprecated_at }) => (deprecated_at ? [] : name)),
  ]
  const change = async (values: (element: ListElement) => Partial<ListElement>) =>
    act({ action: 'UPDATE_LIST_ELEMENT', identifiers: { listId, uuid }, payload: values(await read()) } as AnyAction)
  const changeAll = (element: ListElement) => ({
    name: 'Step',
    elementData: {
      ...element.elementData,
      multiple: true,
      predefinedCategories: [
        ...labelsOf(element)
          .map(each => ({ ...each, name: `${each.name}!` }))
          .reverse(),
        { uuid: createUUID(), name: 'New', colorHex: '#ff0000' },
      ],
    },
  })

  const first = await change(changeAll)
  expect(seen(await read())).toEqual(['Step', true, 'Done!', expect.anything(), expect.anything(), 'New'])
  await undo(first)
  expect(seen(await read())).toEqual(seen(before))
  expect(told()).toEqual([])

  const second = await change(changeAll)
  const now = await read()
  const theirs = labelsOf(now).map(each => (each.id === stages[0] ? { ...each, name: 'Theirs' } : each))
  await jonas.ask(
    'PUT lists/:listAllId/elements/:elementAllId',
    { name: 'Phase', elementData: { ...now.elementData, predefinedCategories: theirs } },
    at,
  )
  const [entry] = await create('Poster')
  await byJonas(entry, toValue(`${uuid}_categories`, [labelsOf(now).find(({ name }) => name === 'New')?.id as number]))
  await undo(second)
  const [, , ...names] = seen(before)
  expect(seen(await read())).toEqual(['Phase', before.elementData?.multiple, 'Theirs', ...names.slice(1), 'New'])
  expect(told()).toEqual(['CHANGED_SINCE'])
  mara.end()
})

test('with a tick goes back what a rule has made of the task because of it, unless others went on there', async () => {
  const { mara, ask, jonas, stages, act, create, update, undo, read, field, listId, list } = await openTeam()
  const notes = `${field('notes').uuid}_text` as const
  const stage = `${field('stage').uuid}_categories` as const
  const { organizationId } = await ask('GET auth/currentuser')
  const isDone = { elementId: field('stage').id, filterCategories: [stages[2]], modus: 'contains' }
  const trigger = {
    type: 'matched-entry-trigger' as const,
    inputs: { listId: constant(listId), toFilter: constant({ AND: { TERMS: [isDone] } }) },
  }
  const thanks = {
    elementUUID: constant(field('notes').uuid),
    value: { type: 'textfield-element-value', text: constant('Thank you'), textType: constant('plain') },
  }
  const write = {
    uuid: createUUID(),
    type: 'update-entry-action',
    inputs: {
      entryIdentifiers: { type: 'automation-trigger-entry' },
      entryPrototype: { type: 'entry-prototype', elementValues: [thanks] },
    },
  }
  await ask(
    'POST organizations/:organizationId/automations/:automationUUID',
    { name: 'Put away', trigger, actions: [write, archive()] } as never,
    { organizationId: organizationId as number, automationUUID: createUUID() },
  )
  const isArchived = async (uuid: string) => Boolean((await read(uuid)).deprecated_at)
  for (const isWorkedOn of [false, true]) {
    const [uuid] = await create('Logo')
    const moved = await act({
      action: 'REORDER_LIST_ENTRY',
      identifiers: { listId, uuid },
      payload: { beforeAnchorUuid: null },
    })
    const ticked = await update(uuid, toValue(stage, [stages[2]]))
    await vi.waitFor(async () => expect(await isArchived(uuid)).toBe(true), 30_000)
    // The rule has not followed the move.
    await undo(moved)
    expect(await isArchived(uuid)).toBe(true)
    if (isWorkedOn)
      await jonas.ask(
        'POST users/me/lists/:listAllId/entries/:entryAllId/activities',
        { uuid: createUUID(), message: 'Paid' },
        { ...list, entryAllId: uuid },
      )
    await undo(ticked)
    const entry = await read(uuid)
    expect([entry[stage], entry[notes] || '', Boolean(entry.deprecated_at)]).toEqual([
      [stages[0]],
      isWorkedOn ? 'Thank you' : '',
      isWorkedOn,
    ])
    expect(Boolean(mara.find(uuid)?.deprecated_at)).toBe(isWorkedOn)
  }
  mara.end()
})

test('what a change replaced unseen is told, and comes back with an undo', async () => {
  const { mara, jonas, ask, act, stages, create, byJonas, undo, read, told, addField, field, attach, ...place } =
    await openTeam()
  const { listId, list, workspaceId } = place
  const { id, uuid: priceUuid } = await addField('Number')
  const price = `${priceUuid}_number` as const
  const stage = `${field('stage').uuid}_categories` as const
  const [uuid] = await create('Poster')
  const [other] = await create('Flyer')
  const fileId = await attach(uuid)
  const elementUuid = field('files').uuid
  const view = (await ask('GET users/me/lists/:listAllId/views', list))[0] as { uuid: string }
  const ofFilter = { listId, uuid: createUUID() }
  const filter = { name: 'Mine', isPublic: true, filterTree: {} }
  await act({ action: 'CREATE_LIST_FILTER', identifiers: ofFilter, payload: filter })
  const { organizationId } = await ask('GET auth/currentuser')
  const organization = { organizationId: organizationId as number }
  const group = { action: 'CREATE_GROUP', identifiers: organization, payload: { uuid: createUUID(), name: 'Print' } }
  const { id: groupId } = (await mara.optimisticState.dispatch({ ...group, uuid: createUUID() } as never)) as Group
  const ofGroup = { ...organization, id: groupId }
  await mara.catchUp()
  const one = { listId, uuid }
  const ofView = { listId, uuid: view.uuid }
  const setting = { listElementId: id, bulkAction: 'set', value: 2, listEntryUuids: [uuid, other] }
  const column = { elementIdX: field('stage').id, valuesX: [stages[1]], beforeAnchorUuid: null }
  const folder = { workspaceAllId: workspaceId }
  const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceAdmin' }
  await ask('POST workspaces/:workspaceAllId/accesses', access, folder)
  interface Case {
    change: object
    /** Sent with others, as pasted cells are. */
    beside?: object
    theirs: EntryValues | { name: string }
    writeTheirs?(values: { name: string }): Promise<unknown>
    readNow?(): Promise<object>
    notice?: string
    /** Nobody can take it back. */
    isLasting?: boolean
  }
  const ofEntry = (uuid: string, payload: object) => ({
    action: 'UPDATE_LIST_ENTRY',
    identifiers: { listId, uuid },
    payload,
  })
  const cases: Case[] = [
    { change: ofEntry(uuid, toValue(price, 2)), theirs: toValue(price, 3) },
    {
      change: { action: 'BULK_ACTION_LIST_ENTRIES', identifiers: { listId }, payload: setting },
      theirs: toValue(price, 4),
    },
    {
      change: { action: 'REORDER_LIST_ENTRY', identifiers: one, payload: column },
      theirs: toValue(stage, [stages[2]]),
    },
    {
      change: ofEntry(other, toValue(price, 5)),
      beside: ofEntry(uuid, toValue(price, 6)),
      theirs: toValue(price, 7),
    },
    {
      change: { action: 'UPDATE_LIST', identifiers: { id: listId }, payload: { name: 'Prints' } },
      theirs: { name: 'Posters' },
      writeTheirs: values => jonas.ask('PUT lists/:listAllId', values, list),
      readNow: () => ask('GET lists/:listAllId', list),
      notice: 'NAME_REPLACED',
    },
    {
      change: { action: 'UPDATE_WORKSPACE', identifiers: { id: workspaceId }, payload: { name: 'Prints' } },
      theirs: { name: 'Press' },
      writeTheirs: values => jonas.ask('PUT workspaces/:workspaceAllId', values, folder),
      readNow: () => ask('GET workspaces/:workspaceAllId', folder),
      notice: 'NAME_REPLACED',
    },
    {
      change: { action: 'UPDATE_LIST_ELEMENT', identifiers: { listId, uuid: priceUuid }, payload: { name: 'Costs' } },
      theirs: { name: 'Fee' },
      writeTheirs: values =>
        jonas.ask('PUT lists/:listAllId/elements/:elementAllId', values, { ...list, elementAllId: id }),
      readNow: async () => (await ask('GET lists/:listAllId/elements', list)).find(each => each.id === id) ?? {},
      notice: 'NAME_REPLACED',
    },
    {
      change: { action: 'UPDATE_LIST_VIEW', identifiers: ofView, payload: { name: 'By hand' } },
      theirs: { name: 'By day' },
      writeTheirs: values =>
        jonas.ask('PUT lists/:listAllId/views/:viewAllId', values, { ...list, viewAllId: view.uuid }),
      readNow: async () =>
        (await ask('GET users/me/lists/:listAllId/views', list)).find(each => each.uuid === view.uuid) ?? {},
      notice: 'NAME_REPLACED',
    },
    {
      change: {
        action: 'UPDATE_LIST_ENTRY_FILE',
        identifiers: one,
        payload: { elementUuid, fileId, updateParams: { fileName: 'Plan.txt' } },
      },
      theirs: { name: 'Fair.txt' },
      writeTheirs: ({ name: fileName }) =>
        jonas.ask(
          'POST lists/:listAllId/elements/:elementAllId/files/:fileAllId',
          { updateParams: { fileName } },
          { ...list, elementAllId: elementUuid, fileAllId: fileId },
        ),
      readNow: async () => ({ name: (await ask('GET files/:fileAllId/model', { fileAllId: fileId })).fileName }),
      notice: 'NAME_REPLACED',
    },
    {
      change: { action: 'UPDATE_LIST_FILTER', identifiers: ofFilter, payload: { name: 'Open' } },
      theirs: { name: 'To do' },
      writeTheirs: values =>
        jonas.ask('PUT lists/:listAllId/filters/:filterAllId', values, { ...list, filterAllId: ofFilter.uuid }),
      notice: 'NAME_REPLACED',
      isLasting: true,
    },
    {
      change: { action: 'UPDATE_GROUP', identifiers: ofGroup, payload: { name: 'Printers' } },
      theirs: { name: 'Press' },
      writeTheirs: values => ask('PUT organizations/:organizationId/groups/:id', values, ofGroup),
      notice: 'NAME_REPLACED',
      isLasting: true,
    },
  ]
  for (const { change, beside, theirs, writeTheirs, readNow = () => read(uuid), ...expected } of cases) {
    const { notice = 'VALUE_REPLACED', isLasting } = expected
    const known = told().length
    mara.setOnline(false)
    const made = createUUID()
    const together = beside && mara.optimisticState.beginTransaction({ isDivisible: true })
    for (const each of [{ ...change, uuid: made }, ...(beside ? [{ ...beside, uuid: createUUID() }] : [])])
      await mara.optimisticState.dispatch({ ...each, ...together, waitForServerResponse: false } as never)
    if (together) await mara.optimisticState.commitTransaction(together)
    await (writeTheirs ? writeTheirs(theirs as { name: string }) : byJonas(uuid, theirs as EntryValues))
    mara.setOnline(true)
    await mara.catchUp()
    expect([change, told().slice(known)]).toEqual([change, [notice]])
    if (isLasting) continue
    await undo(made)
    expect(await readNow()).toMatchObject(theirs)
  }
  const known = told().length
  mara.setOnline(false)
  for (const name of ['By month', 'By year'])
    await mara.optimisticState.dispatch({
      action: 'UPDATE_LIST_VIEW',
      identifiers: ofView,
      payload: { name },
      uuid: createUUID(),
    } as never)
  mara.setOnline(true)
  await mara.catchUp()
  expect(told().slice(known)).toEqual([])
  mara.end()
})

test('two descriptions are joined, and who changes what was deleted meanwhile is told', async () => {
  const { mara, jonas, ask, act, told, addField, listId, list, workspaceId } = await openTeam()
  const { id, uuid } = await addField('Number')
  const [view] = await ask('GET users/me/lists/:listAllId/views', list)
  const ofView = { listId, uuid: view?.uuid as string }
  const ofFilter = { listId, uuid: createUUID() }
  const filter = { name: 'Mine', isPublic: true, filterTree: {} }
  await act({ action: 'CREATE_LIST_FILTER', identifiers: ofFilter, payload: filter })
  const folder = { workspaceAllId: workspaceId }
  const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceAdmin' }
  await ask('POST workspaces/:workspaceAllId/accesses', access, folder)
  await mara.catchUp()
  const viewPath = { ...list, viewAllId: ofView.uuid }
  const filterPath = { ...list, filterAllId: ofFilter.uuid }
  interface Described {
    description?: string | null
  }
  const cases: [action: string, identifiers: object, write: (values: { description: string }) => Promise<Described>][] =
    [
      ['UPDATE_LIST', { id: listId }, values => jonas.ask('PUT lists/:listAllId', values, list)],
      ['UPDATE_WORKSPACE', { id: workspaceId }, values => jonas.ask('PUT workspaces/:workspaceAllId', values, folder)],
      [
        'UPDATE_LIST_ELEMENT',
        { listId, uuid },
        async values => {
          const path = { ...list, elementAllId: id }
          const fields = await jonas.ask('PUT lists/:listAllId/elements/:elementAllId', values, path)
          return fields.find(each => each.id === id) ?? {}
        },
      ],
      ['UPDATE_LIST_VIEW', ofView, values => jonas.ask('PUT lists/:listAllId/views/:viewAllId', values, viewPath)],
      [
        'UPDATE_LIST_FILTER',
        ofFilter,
        values => jonas.ask('PUT lists/:listAllId/filters/:filterAllId', values, filterPath),
      ],
    ]
  /** Mara writes it without a connection, while Jonas does something else. */
  async function meet(action: string, identifiers: object, payload: object, doTheirs: () => Promise<unknown>) {
    mara.setOnline(false)
    const change = { action, identifiers, payload, uuid: createUUID(), waitForServerResponse: false }
    const answer = mara.optimisticState.dispatch(change as never)
    await doTheirs()
    mara.setOnline(true)
    await mara.catchUp()
    await answer
  }
  for (const [action, identifiers, write] of cases) {
    await meet(action, identifiers, { description: 'For the fair in May' }, () =>
      write({ description: 'Ask Priya first' }),
    )
    // Nothing is changed by an empty one: it only reads.
    const { description } = await write({} as never)
    expect([action, description]).toEqual([action, expect.stringMatching(/Ask Priya first.*For the fair in May/s)])
  }
  expect(told()).toEqual([])
  const rename = { name: 'Later' }
  await meet('UPDATE_LIST_FILTER', ofFilter, rename, () =>
    jonas.ask('DELETE lists/:listAllId/filters/:filterAllId', filterPath),
  )
  const another = await ask(
    'POST lists/:listAllId/views',
    { uuid: createUUID(), name: 'Board', type: 2, isPublic: true },
    list,
  )
  await mara.catchUp()
  await meet('UPDATE_LIST_VIEW', { listId, uuid: another.uuid }, rename, () =>
    jonas.ask('DELETE lists/:listAllId/views/:viewAllId', { ...list, viewAllId: another.uuid }),
  )
  expect(told()).toEqual(['VIEW_GONE', 'VIEW_GONE'])
  mara.end()
})

test('an order that was kept can be taken back, but for what a colleague has moved since', async () => {
  const { mara, jonas, ask, act, create, undo, read, list, listId, field } = await openTeam()
  for (const name of ['D', 'B', 'C', 'A']) await create(name)
  const titles = async () =>
    sortBy(await ask('POST lists/:listAllId/entries/filter', {}, list), [sortOrderOf])
      .map(({ displayString }) => displayString)
      .join('')
  await mara.catchUp()
  const before = await titles()
  const orderBy = [{ elementId: field('title').id, direction: 'asc' }, { column: 'uuid' }]
  const keep = { action: 'SAVE_VOLATILE_LIST_SORT_ORDER', identifiers: { listId }, payload: { orderBy } } as const
  const kept = await act(keep)
  expect(await titles()).toBe('ABCD')
  await undo(kept)
  expect(await titles()).toBe(before)

  const again = await act(keep)
  const last = mara.entries().find(({ displayString }) => displayString === 'D')?.uuid as string
  await jonas.ask(
    'PUT lists/:listAllId/entries/:entryAllId/sort',
    { beforeAnchorUuid: null },
    { ...list, entryAllId: last },
  )
  const { sortOrder } = await read(last)
  await undo(again)
  expect([(await read(last)).sortOrder, await titles()]).toEqual([sortOrder, expect.not.stringMatching('ABC')])
  mara.end()
})

test('of all that is done one stays that a colleague has opened again before the others are archived', async () => {
  const { mara, stages, create, update, byJonas, act, read, told, field, listId } = await openTeam()
  const stage = `${field('stage').uuid}_categories` as const
  const uuids = await Promise.all(['A', 'B'].map(async name => (await create(name))[0]))
  for (const uuid of uuids) await update(uuid, toValue(stage, [stages[2]]))
  mara.setOnline(false)
  const inStage = { elementId: field('stage').id, filterCategories: [stages[2]], modus: 'contains' }
  const filter = { AND: { TERMS: [inStage] } }
  const payload = { listEntryUuids: [], filter, shouldDeleteAll: true }
  const archiving = act({ action: 'DEPRECATE_LIST_ENTRIES', identifiers: { listId }, payload })
  const [first, second] = uuids as [string, string]
  await byJonas(first, toValue(stage, [stages[0]]))
  mara.setOnline(true)
  await archiving
  await mara.catchUp()
  expect([(await read(first)).deprecated_at ?? null, Boolean((await read(second)).deprecated_at)]).toEqual([null, true])
  expect(told()).toEqual(['CHANGED_SINCE'])
  mara.end()
})

test('a file that was taken out of an entry comes back where it stood', async () => {
  const { mara, create, attach, act, undo, read, field, listId } = await openTeam()
  const elementUuid = field('files').uuid
  const [uuid] = await create('Poster')
  const files = [await attach(uuid), await attach(uuid), await attach(uuid)]
  await mara.catchUp()
  for (const fileId of files) {
    const payload = { fileId, elementUuid }
    await undo(await act({ action: 'DEPRECATE_LIST_ENTRY_FILE', identifiers: { listId, uuid }, payload }))
    expect((await read(uuid))[`${elementUuid}_files`]).toEqual(files)
  }
  mara.end()
})

test('words given to several entries are handed back for one that a colleague has deleted for good', async () => {
  const { mara, create, act, ask, list, listId, field, read } = await openTeam()
  const { id, uuid: notes } = field('notes')
  const [[gone], [left]] = [await create('Tent'), await create('Stage')]
  mara.setOnline(false)
  const payload = { listElementId: id as number, bulkAction: 'set', value: 'Ask Ana', listEntryUuids: [gone, left] }
  const writing = act({ action: 'BULK_ACTION_LIST_ENTRIES', identifiers: { listId }, payload })
  const named = { listEntryUuids: [gone] }
  await ask('PUT lists/:listAllId/entries-bulk/deprecate', named, list)
  await ask('PUT lists/:listAllId/entries-bulk/delete', named, list)
  mara.setOnline(true)
  await writing
  expect((await read(left))[`${notes}_text`]).toBe('Ask Ana')
  const data = { count: 1, entries: 'Tent', value: 'Ask Ana' }
  expect(mara.events.filter(({ name }) => name === 'workerError')).toMatchObject([
    { workerErrorType: 'ENTRIES_GONE', data },
  ])
  mara.end()
})
