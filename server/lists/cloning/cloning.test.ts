import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { buildCountEntryReferencesExpression, buildNumberElementValueExpression } from '#shared/expressions/build'
import { buildEntryReferencesExpressionForElement } from '#shared/expressions/formulas'
import { findFormulaGap } from '#shared/expressions/gaps'
import { createUUID } from '#shared/utils/random'
import { aggregate, numberOf } from '../../elements/testing'
import { pathOf } from '../../files/receive'
import { findRecords } from '../records'
import { openContent } from '../testing-content'

const byRole = (elements: ListElement[]) => (role: string) =>
  elements.find(({ resourceRole, name }) => (resourceRole ?? name) === role) as ListElement

test('a task that repeats does so in the copy, too, by a rule of its own', async () => {
  const { ask, act, addEntry, entriesOf, field, listId, workspaceId, stages } = await openContent()
  const due = field('dueDate')
  const dough = await addEntry('Dough', { dueDate_date: '2031-03-03' })
  const rule = { frequency: 'daily', interval: 1, type: 'task' }
  await act('CREATE_RECURRENCE_RULE', { listId }, { elementId: due.id, entryId: dough.id as number, rule })

  const copy = await act('CLONE_LIST', { id: listId }, { workspaceId })
  const own = byRole(await ask('GET lists/:listAllId/elements', { listAllId: copy.id }))
  const copied = entriesOf(copy.id).Dough
  const done = own('stage').elementData?.predefinedCategories?.[2]?.id
  await act(
    'UPDATE_LIST_ENTRY',
    { listId: copy.id, uuid: copied?.uuid as string },
    toValue(`${own('stage').uuid}_categories`, [done as number]),
  )
  const days = async (listAllId: number, date: string) =>
    (await ask('POST lists/:listAllId/entries/filter', {}, { listAllId })).map(entry => entry[`${date}_date`]).sort()
  expect(await days(copy.id, own('dueDate').uuid)).toEqual(['2031-03-03', '2031-03-04'])
  expect(await days(listId, due.uuid)).toEqual(['2031-03-03'])
  expect(stages).not.toContain(done)
})

test('a copy holds together by itself, and outlives its original', async () => {
  const {
    ask,
    act,
    addEntry,
    upload,
    entriesOf,
    fetchAs,
    signInSample,
    runtime,
    list,
    listId,
    workspaceId,
    stages,
    field,
  } = await openContent()
  const file = await upload(`lists/${listId}/files`, new File(['Flour'], 'recipe.txt'))
  const gone = await addEntry('Gone')
  const dough = await addEntry('Dough', { stage_categories: [stages[2]], files_files: [file.id] })
  const cake = await addEntry('Cake', { dependencies_references: [dough.uuid, gone.uuid] })
  await act(
    'CREATE_SUBENTRY',
    { listId, uuid: cake.uuid },
    {
      subentry: { uuid: createUUID(), [`${field('title').uuid}_text`]: 'Icing' },
      listElementUuid: field('subtasks').uuid,
    },
  )
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: gone.uuid }, {})
  await act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, { name: 'Board', type: 2, isPublic: true })
  await ask(
    'PUT lists/:listAllId',
    { settings: { icalLink: { hash: 'secret' }, colorfulEntries: { elementUUID: field('tags').uuid } } },
    list,
  )

  const copy = await act('CLONE_LIST', { id: listId }, { workspaceId })
  await ask('DELETE lists/:listAllId', list)
  expect(await ask('DELETE deprecated-lists/:listAllId', list)).toMatchObject({ id: listId })

  const at = { listAllId: copy.id }
  const own = byRole(await ask('GET lists/:listAllId/elements', at))
  const { Dough, Cake, Icing, ...others } = entriesOf(at.listAllId)
  const [todo, , done] = own('stage').elementData?.predefinedCategories ?? []
  expect(others).toEqual({})
  expect(copy.settings).toEqual({ colorfulEntries: { elementUUID: own('tags').uuid } })
  expect([own('stage').businessData?.categories, Dough?.[`${own('stage').uuid}_categories_sort`]]).toEqual([
    [todo?.id],
    [done],
  ])
  expect(stages).not.toContain(done?.id)
  expect(Cake?.[`${own('dependencies').uuid}_references_sort`]).toMatchObject([
    { id: Dough?.id, uuid: Dough?.uuid, listId: copy.id },
  ])
  expect([Cake?.[`${own('subtasks').uuid}_references`], Icing?.[`${own('subtasks').uuid}_parents`]]).toEqual([
    [Icing?.uuid],
    [Cake?.uuid],
  ])
  expect(JSON.stringify([Dough, Cake, Icing])).not.toMatch(
    new RegExp([cake, dough, gone, field('title'), field('stage')].map(({ uuid }) => uuid).join('|')),
  )
  expect(await (await fetchAs(signInSample(), `files/${Dough?.[`${own('files').uuid}_files`]}`)).text()).toBe('Flour')
  expect(await ask('GET users/me/lists/:listAllId/views', at)).toContainEqual(
    expect.objectContaining({ name: 'Board', listId: copy.id }),
  )
  await ask('DELETE lists/:listAllId', at)
  await ask('DELETE deprecated-lists/:listAllId', at)
  expect(existsSync(pathOf(runtime, file.uuid))).toBe(false)
})

test('the files of a folder come along, those of its chat do not', async () => {
  const { ask, act, upload, fetchAs, signInSample, workspaceId } = await openContent()
  const put = (name: string) => upload(`workspaces/${workspaceId}/files`, new File([name], name))
  await put('plan.txt')
  const said = await put('said.txt')
  await ask(
    'POST users/me/workspaces/:workspaceAllId/activities',
    { uuid: createUUID(), message: 'Look', enrichments: [{ type: 'File', fileId: said.id }] as never },
    { workspaceAllId: workspaceId },
  )
  const copy = await act('CLONE_WORKSPACE', { id: workspaceId }, { name: 'Next season' })
  const { files } = await ask('POST users/me/files', { workspaceIds: [copy.id] })
  expect(files.map(({ fileName }) => fileName)).toEqual(['plan.txt'])
  await act('DEPRECATE_WORKSPACE', { id: workspaceId }, {})
  expect(await (await fetchAs(signInSample(), `files/${files[0]?.id}`)).text()).toBe('plan.txt')
})

test('lists that are copied together refer to each other, and one that is copied alone to the original', async () => {
  const { ask, act, addField, addEntry, entriesOf, listId, workspaceId } = await openContent()
  const shops = await act(
    'CREATE_LIST',
    {},
    {
      name: 'Shops',
      workspaceId: (await act('CREATE_WORKSPACE', {}, { name: 'Inner', parentWorkspaceId: workspaceId })).id,
    },
  )
  const baker = await act('CREATE_LIST_ENTRY', { listId: shops.id, uuid: createUUID() }, {})
  const { uuid } = await addField('References', { childListUUID: shops.uuid })
  await addEntry('Bread', { [`${uuid}_references`]: [baker.uuid] })
  async function follow(id: number | undefined) {
    const element = byRole(await ask('GET lists/:listAllId/elements', { listAllId: id as number }))('References')
    return [
      element.elementData?.childList?.id,
      entriesOf(id as number).Bread?.[`${element.uuid}_references_sort`]?.map(each => [each.listId, each.uuid]),
    ]
  }

  const top = await act('CLONE_WORKSPACE', { id: workspaceId }, { name: 'Copy' })
  const all = await ask('GET users/me/workspacesWithLists')
  const [tasks, shopsCopy] = [
    all.find(({ id }) => id === top.id),
    all.find(each => each.parentWorkspaceId === top.id),
  ].map(each => each?.lists?.[0]?.id)
  expect(await follow(tasks)).toEqual([shopsCopy, [[shopsCopy, entriesOf(shopsCopy as number)['']?.uuid]]])
  expect(await follow((await act('CLONE_LIST', { id: listId }, { workspaceId })).id)).toEqual([
    shops.id,
    [[shops.id, baker.uuid]],
  ])
  expect(entriesOf((await act('CLONE_LIST', { id: listId }, { workspaceId, cloneEntries: false })).id)).toEqual({})
})

test('who is booked on a course is not booked on its copy for the next term, unless the pupils are copied along', async () => {
  const { ask, act, addEntry, entriesOf, list, listId, workspaceId } = await openContent()
  const pupils = await act('CREATE_LIST', {}, { name: 'Pupils', workspaceId })
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', list)
  const on = {
    uuid: createUUID(),
    name: 'Course',
    elementcategory: elementcategoriesByName.References.id,
    elementData: { childListUUID },
  }
  const made = await ask('POST lists/:listAllId/elements', [on], { listAllId: pupils.id })
  const booked = { uuid: made.find(({ uuid }) => uuid === on.uuid)?.elementData?.mirrorElementUUID as string }
  const references = buildEntryReferencesExpressionForElement({ element: booked })
  const expression = buildNumberElementValueExpression({ number: buildCountEntryReferencesExpression({ references }) })
  const count = { uuid: createUUID(), name: 'Booked', elementcategory: elementcategoriesByName.Number.id }
  await ask('POST lists/:listAllId/elements', [{ ...count, formulaData: { expression } }], list)
  const course = await addEntry('Spanish')
  const pupil = { listId: pupils.id, uuid: createUUID() }
  await act('CREATE_LIST_ENTRY', pupil, toValue(`${on.uuid}_references`, [course.uuid]))

  async function countIn(id: number) {
    const { uuid } = byRole(await ask('GET lists/:listAllId/elements', { listAllId: id }))('Booked')
    return entriesOf(id).Spanish?.[`${uuid}_number`]
  }
  const folder = await act('CLONE_WORKSPACE', { id: workspaceId }, { name: 'Archive' })
  const copies = (await ask('GET users/me/workspacesWithLists')).find(({ id }) => id === folder.id)?.lists ?? []
  const along = copies.find(({ name }) => name !== 'Pupils') as { id: number }
  const alone = await act('CLONE_LIST', { id: listId }, { workspaceId })
  expect(await Promise.all([listId, alone.id, along.id].map(countIn))).toEqual([1, 0, 1])

  // There, too, it was the pupils who chose.
  const listEntryUuids = [entriesOf(along.id).Spanish?.uuid]
  const [twin] = await ask('PUT lists/:listAllId/entries-bulk/copy', { listEntryUuids }, { listAllId: along.id })
  const { uuid: counted } = byRole(await ask('GET lists/:listAllId/elements', { listAllId: along.id }))('Booked')
  expect(twin?.[`${counted}_number`]).toBe(0)
})

test('a copy holds nothing that is hidden from whoever makes it', async () => {
  const { addEntry, entriesOf, share, list, field, stages } = await openContent()
  await addEntry('Open', { notes_text: 'Salary' })
  await addEntry('Closed', { stage_categories: [stages[2]] })
  const { ask } = await share('jonas', 'listUser', {
    elementRestrictions: { mode: 'allowList', elementIds: [field('title').id] },
    entryRestrictions: {
      filter: { AND: { TERMS: [{ elementId: field('stage').id, filterCategories: [stages[0]], modus: 'contains' }] } },
    },
  })
  const workspaceAllId = (await ask('POST workspaces', { name: 'Mine' })).id
  const listAllId = (
    await ask('POST clone/template/list/:listAllId/workspace/:workspaceAllId', {}, { ...list, workspaceAllId })
  ).id
  const fields = await ask('GET lists/:listAllId/elements', { listAllId })
  const isOwn = ({ elementcategory }: ListElement) => !elementcategoriesById[elementcategory].isStatic
  expect(fields.filter(isOwn)).toMatchObject([{ name: 'Title' }])
  expect(Object.keys(entriesOf(listAllId))).toEqual(['Open'])
  expect(JSON.stringify(entriesOf(listAllId))).not.toContain('Salary')
})

test('what the original hides from a colleague does not come to them with the copy, by way of the folder', async () => {
  const { ask, act, list, listId, workspaceId, field, share } = await openContent()
  const jonas = await share('jonas')
  const inFolder = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceUser' }
  await ask('POST workspaces/:workspaceAllId/accesses', inFolder, { workspaceAllId: workspaceId })
  const duplicate = async () => ({ listAllId: (await act('CLONE_LIST', { id: listId }, { workspaceId })).id })
  const open = await duplicate()
  await share('jonas', 'listUser', {
    elementRestrictions: { mode: 'denyList', elementIds: [field('notes').id] },
  })
  const closed = await duplicate()
  expect(await jonas.ask('GET lists/:listAllId', open)).toMatchObject({ name: 'Tasks' })
  expect(await jonas.ask('GET lists/:listAllId', closed)).toMatchObject({ error: { code: 'C2' } })
  expect((await jonas.ask('GET lists/:listAllId/elements', list)).map(({ id }) => id)).not.toContain(field('notes').id)
})

test('whoever has a task in a copied project hears what is said about it', async () => {
  const { ask, act, addEntry, entriesOf, listId, workspaceId, share } = await openContent()
  const jonas = await share('jonas')
  const inFolder = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceUser' }
  await ask('POST workspaces/:workspaceAllId/accesses', inFolder, { workspaceAllId: workspaceId })
  await addEntry('Caterer', { assignments_persons: [jonas.userId] })
  const { id } = await act('CLONE_LIST', { id: listId }, { workspaceId })
  const copied = { listId: id, listEntryUuid: entriesOf(id).Caterer?.uuid as string }
  await act('CREATE_LIST_ENTRY_COMMENT', { ...copied, uuid: createUUID() }, { message: 'No nuts, please' })
  const { notifications } = await jonas.ask('GET users/me/notifications')
  expect(notifications.map(({ activityMessage }) => activityMessage)).toContain('No nuts, please')
})

test('the lists of a template that are asked for again, since the answer got lost, are copied once', async () => {
  const { ask, faults, share, workspaceId } = await openContent()
  const copying = 'POST clone/template/source-workspace/:workspaceAllId/target-workspace/:targetWorkspaceAllId' as const
  const targetWorkspaceAllId = (await ask('POST workspaces', { name: 'Mine' })).id
  const uuid = createUUID()
  const copy = (askAs = ask, wanted = uuid) =>
    askAs(copying, { uuid: wanted }, { workspaceAllId: workspaceId, targetWorkspaceAllId })
  faults.loseNextAnswer(copying)
  await expect(copy()).rejects.toThrow()
  const { lists } = await copy()
  expect(lists).toHaveLength(1)
  const read = async () => await ask('GET workspaces/:workspaceAllId/lists', { workspaceAllId: targetWorkspaceAllId })
  expect((await read()).map(list => list.uuid)).toEqual(lists.map(list => list.uuid))
  expect(await copy((await share('jonas')).ask)).toHaveProperty('error')
  await copy(ask, createUUID())
  expect(await read()).toHaveLength(2)
})

test('a long list is copied in steps, and shows what it held when that began', async () => {
  const { ask, act, addEntry, entriesOf, field, listId, workspaceId, list, runtime } = await openContent()
  const first = await addEntry('First')
  const entries = Array.from({ length: 1200 }, (_, place) => ({
    uuid: createUUID(),
    ...toValue(`${field('title').uuid}_text`, `Task ${place}`),
    ...toValue(`${field('dependencies').uuid}_references`, [first.uuid]),
  }))
  await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries })
  const uuid = createUUID()
  const at = { ...list, workspaceAllId: workspaceId }
  const copying = ask('POST clone/list/:listAllId/workspace/:workspaceAllId', { uuid, name: 'Copy' }, at)
  const readCopy = () => ask('GET lists/:listAllId', { listAllId: uuid })
  await expect.poll(async () => (await readCopy()).isBuilding).toBe(true)
  await act('UPDATE_LIST_ENTRY', { listId, uuid: first.uuid }, toValue(`${field('title').uuid}_text`, 'Changed'))
  const copy = await copying
  expect([copy.isBuilding ?? null, (await readCopy()).isBuilding ?? null]).toEqual([null, null])
  const own = byRole(await ask('GET lists/:listAllId/elements', { listAllId: copy.id }))
  const copied = entriesOf(copy.id)
  expect(Object.keys(copied)).toHaveLength(1201)
  expect(copied['Task 1199']?.[`${own('dependencies').uuid}_references`]).toEqual([copied.First?.uuid])
  // An answer that was lost is given again.
  expect(await ask('POST clone/list/:listAllId/workspace/:workspaceAllId', { uuid, name: 'Copy' }, at)).toMatchObject({
    id: copy.id,
  })

  // So is all that one workspace holds.
  await act('CREATE_WORKSPACE', {}, { name: 'Inner', parentWorkspaceId: workspaceId })
  const { database } = runtime
  const findBuilding = () => findRecords(database, 'lists', 'isBuilding = 1').length
  const copyAll = () => ask('POST workspaces/:workspaceAllId/clone', { name: 'All' }, { workspaceAllId: workspaceId })
  const copyingAll = copyAll()
  await expect.poll(findBuilding).toBe(2)
  const { workspace } = await copyingAll
  const lists = findRecords(database, 'lists', 'workspaceId = ?', workspace.id)
  expect([findBuilding(), lists.map(({ id }) => Object.keys(entriesOf(id)).length)]).toEqual([0, [1201, 1201]])

  // And whichever request asks for it.
  const { id: targetWorkspaceAllId } = await ask('POST workspaces', { name: 'Mine' })
  const action = { uuid: createUUID(), action: 'CLONE_LIST', identifiers: { id: listId }, payload: { workspaceId } }
  const asAction = () => ask('POST actions', { actions: [action] })
  const asTemplate = () =>
    ask(
      'POST clone/template/source-workspace/:workspaceAllId/target-workspace/:targetWorkspaceAllId',
      {},
      { workspaceAllId: workspaceId, targetWorkspaceAllId },
    )
  for (const copy of [asAction, asTemplate]) {
    const copying = copy()
    await expect.poll(findBuilding).toBeGreaterThan(0)
    expect(((await copying) as { lists: object[] }).lists[0]).toMatchObject({ id: expect.any(Number) })
    expect(findBuilding()).toBe(0)
  }
  expect(await asAction()).toMatchObject({ lists: [{ name: 'Tasks' }] })
  expect(findBuilding()).toBe(0)
  const count = () => ['lists', 'workspaces'].map(table => findRecords(database, table as 'lists', 'id > 0').length)
  const before = count()
  database.exec(
    "CREATE TRIGGER full BEFORE INSERT ON entries WHEN (SELECT count(*) FROM entries WHERE listId = NEW.listId) = 1100 BEGIN SELECT RAISE(ABORT, 'full'); END",
  )
  expect(await copyAll()).toMatchObject({ error: {} })
  expect(count()).toEqual(before)
})

test.each(['CLONE_LIST', 'COPY_LIST_ELEMENT', 'CLONE_WORKSPACE'] as const)(
  'what a formula may read goes along with its copy by %s, and ends there, too',
  async action => {
    const { ask, act, addField, addEntry, entriesOf, share, runtime, list, listId, workspaceId } = await openContent()
    const elementcategory = elementcategoriesByName.Number.id
    const staff = await act('CREATE_LIST', {}, { name: 'Staff', workspaceId })
    const hours = await act(
      'CREATE_LIST_ELEMENT',
      { listId: staff.id, uuid: createUUID() },
      { name: 'Hours', elementcategory },
    )
    const anna = { listId: staff.id, uuid: createUUID() }
    await act('CREATE_LIST_ENTRY', anna, toValue(`${hours.uuid}_number`, 7))
    const link = await addField('References', { childListUUID: staff.uuid })
    await addEntry('Week', { [`${link.uuid}_references`]: [anna.uuid] })
    const jonas = await share('jonas')
    const inFolder = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceAdmin' }
    await ask('POST workspaces/:workspaceAllId/accesses', inFolder, { workspaceAllId: workspaceId })
    const total = createUUID()
    const expression = numberOf(aggregate('number', 'sum', link, hours))
    await jonas.ask(
      'POST lists/:listAllId/elements',
      [{ uuid: total, name: 'Total', elementcategory, formulaData: { expression } }],
      list,
    )

    async function copy() {
      if (action === 'COPY_LIST_ELEMENT') {
        const given = { uuidOfElementToCopy: total, newElementParams: {}, copyEntryValues: false }
        return { listId, uuid: (await act(action, { listId, uuid: createUUID() }, given)).uuid }
      }
      const { id } = await (action === 'CLONE_LIST'
        ? act(action, { id: listId }, { workspaceId })
        : act(action, { id: workspaceId }, { name: 'Copy' }))
      const folders = await ask('GET users/me/workspacesWithLists')
      const inCopy = folders.find(folder => folder.id === id)?.lists?.find(({ name }) => name !== 'Staff')
      const copied = inCopy?.id ?? id
      return {
        listId: copied,
        uuid: byRole(await ask('GET lists/:listAllId/elements', { listAllId: copied }))('Total').uuid,
      }
    }
    const read = (field: { listId: number; uuid: string }) =>
      entriesOf(field.listId).Week?.[`${field.uuid}_number`] ?? null
    const early = await copy()
    expect(read(early)).toBe(7)

    const elementRestrictions = { mode: 'denyList', elementIds: [hours.id] }
    const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listUser', elementRestrictions }
    await ask('POST lists/:listAllId/accesses', access, { listAllId: staff.id })
    const late = await copy()
    // Jonas has no part in a copied folder: it goes on by itself.
    expect([read(early), read(late)]).toEqual([action === 'CLONE_WORKSPACE' ? 7 : null, null])
    const { formulaData } = findRecords(runtime.database, 'elements', 'uuid = ?', late.uuid)[0] as ListElement
    expect(findFormulaGap({ formulaData })).toBe('noRight')
    const place = { listAllId: late.listId, elementAllId: late.uuid }
    const asked = [ask, jonas.ask].map(askAs => askAs('GET lists/:listAllId/elements/:elementAllId/reach', place))
    expect((await Promise.all(asked)).map(({ mayAdopt }) => mayAdopt ?? false)).toEqual([true, false])
    await act('UPDATE_LIST_ELEMENT', late, { formulaData: { ...formulaData, adopts: true } })
    expect(read(late)).toBe(7)
  },
)
