import { expect, test } from 'vitest'
import type { List, ListElement } from '#contract/lists'
import { createUUID } from '#shared/utils/random'
import { aPicture } from '../files/testing'
import { openContent } from './testing-content'

test('a critical path holds the entries that have no day to spare', async () => {
  const { ask, addEntry, list, field } = await openContent()
  const add = async (title: string, from: number, to: number, ...awaited: string[]) =>
    (
      await addEntry(title, {
        dueDate_date: `2031-03-${from}`,
        dueDate_endDate: `2031-03-${to}`,
        dependencies_references: awaited,
      })
    ).uuid
  const dig = await add('Dig', 10, 11)
  const walls = await add('Walls', 12, 16, dig)
  const pipes = await add('Pipes', 12, 13, dig)
  const roof = await add('Roof', 17, 18, walls, pipes)
  await add('Alone', 10, 28)
  const late = await add('Move in', 25, 25, await add('Pack', 20, 21))
  const fields = {
    ...list,
    dateElementAllId: field('dueDate').uuid,
    dependencyElementAllId: field('dependencies').id,
  }
  expect(
    await ask(
      'GET lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId/critical-paths',
      fields,
    ),
  ).toEqual([[dig, walls, roof], [late]])
})

test('files are found, ordered and taken along as far as the person sees their entries', async () => {
  const { ask, addEntry, upload, share, list, listId, workspaceId, field } = await openContent()
  const add = async (name: string) => (await upload(`lists/${listId}/files`, new File(['x'], name))).id
  const own = { AND: { TERMS: [{ elementId: field('title').id, text: 'Seen', modus: 'equals' }] } }
  const seen = await addEntry('Seen', { files_files: [await add('b.txt'), await add('b.txt')] })
  await addEntry('Hidden', { files_files: [await add('a.txt')] })
  await upload(`workspaces/${workspaceId}/files`, new File(['x'], 'C.txt'))
  await upload(`lists/${listId}/image`, await aPicture())
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter: own } })
  const find = async (asks: typeof ask, query: object = {}) => {
    const { files, total } = await asks('POST users/me/files', {
      listIds: [listId],
      workspaceIds: [workspaceId],
      orderBy: [{ column: 'fileName', direction: 'asc' }],
      ...query,
    })
    return [total, ...files.map(({ fileName }) => fileName)]
  }

  expect([await find(ask), await find(ask, { skip: 2, limit: 1 }), await find(ask, { searchQuery: 'c.' })]).toEqual([
    [4, 'a.txt', 'b.txt', 'b.txt', 'C.txt'],
    [4, 'b.txt'],
    [1, 'C.txt'],
  ])
  expect(await find(jonas.ask)).toEqual([2, 'b.txt', 'b.txt'])
  const named = { 'b.txt': expect.anything(), 'b (2).txt': expect.anything() }
  expect(await jonas.ask('POST lists/:listAllId/export-files', {}, list)).toEqual({
    [seen.id as number]: { [field('files').id]: named },
  })
  expect(await jonas.ask('GET lists/:listAllId/statistics', list)).toMatchObject({
    listEntries: 1,
    userListAccesses: 2,
    groupListAccesses: 0,
  })
})

test('a file of a task that was moved is found once, where the task is now; one of an archived task stays', async () => {
  const { ask, act, addEntry, upload, listId, workspaceId } = await openContent()
  const fileOf = async (name: string) => [(await upload(`lists/${listId}/files`, new File(['x'], name))).id]
  const { uuid } = await addEntry('Crack', { files_files: await fileOf('wall.jpg') })
  const done = await addEntry('Done', { files_files: await fileOf('plan.pdf') })
  const given = { name: 'Later', resourceType: 'taskList' } as const
  const { id } = await ask('POST workspaces/:workspaceAllId/lists', given, { workspaceAllId: workspaceId })
  const move = { listEntryUuids: [uuid], targetListId: id, deprecateSourceEntries: true }
  await act('MOVE_LIST_ENTRIES_TO_LIST', { listId }, move)
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: done.uuid }, {})
  const { files } = await ask('POST users/me/files', { listIds: [listId, id] })
  expect(Object.fromEntries(files.map(file => [file.fileName, file.listId]))).toEqual({
    'plan.pdf': listId,
    'wall.jpg': id,
  })
  expect(files).toHaveLength(2)
})

test('the pictures of a list and of the workspace around it are for all who see the list, and for nobody else', async () => {
  const { ask, upload, fetchAs, share, list, listId, workspaceId } = await openContent()
  const jonas = await share('jonas', 'writeOnlyListUser')
  const stranger = await share('kenji')
  const { imageId } = await upload<List>(`workspaces/${workspaceId}/image`, await aPicture())
  const background = await ask(
    'POST backgrounds/lists/:listAllId',
    { fileId: (await upload('files', await aPicture())).shortId },
    list,
  )
  const at = { backgroundId: background.id }
  await ask('PUT lists/:listAllId/background', at, list)
  const open = async (token: string) =>
    Promise.all([imageId, background.fileId].map(async id => (await fetchAs(token, `files/${id}`)).status))
  expect([await open(jonas.token), await open(stranger.token)]).toEqual([
    [200, 200],
    [404, 404],
  ])
  expect(await upload(`lists/${listId}/image`, new File(['x'], 'no.png', { type: 'image/png' }))).toMatchObject({
    error: { code: 'FT1' },
  })

  const refusals = [
    await stranger.ask('GET backgrounds/:backgroundId', at),
    await jonas.ask('PUT backgrounds/:backgroundId', { style: 1 }, at),
    await ask('PUT backgrounds/:backgroundId', { style: 1 }, { backgroundId: 1 }),
    await stranger.ask(
      'POST backgrounds/users/:userId',
      { fileId: background.fileId as string },
      { userId: stranger.userId },
    ),
  ]
  expect(refusals.map(({ error }) => error?.code)).toEqual(['C2', 'A5', 'A5', 'C2'])
  await ask('DELETE backgrounds/:backgroundId', at)
  expect(await ask('GET lists/:listAllId', list)).toMatchObject({ backgroundId: null })
})

test('a list becomes one of tasks only with a stage, and fields are suggested by their parts until a person has chosen', async () => {
  const { ask, act, addEntry, list, listId, workspaceId, field } = await openContent()
  const [todo, doing] =
    field('stage').elementData?.predefinedCategories?.map(({ uuid }) => ({ categoryUUID: uuid })) ?? []
  const migrate = (stage?: object) =>
    ask('PUT lists/:listAllId/resource-type', { listType: 'project', elementRoles: { ...(stage && { stage }) } }, list)
  const refusals = [
    await migrate(),
    await migrate({ elementUUID: field('title').uuid }),
    await migrate({ elementUUID: field('stage').uuid, categoryRoles: { todo, done: todo } }),
  ]
  expect(refusals.map(({ error }) => error?.code)).toEqual(['C13', 'C21', 'C21'])

  const targetListAllId = (await act('CREATE_LIST', {}, { workspaceId, name: 'Plain' })).id
  const suggest = () =>
    ask('GET lists/:listAllId/elementMappingSuggestions/:targetListAllId', { ...list, targetListAllId })
  const { suggestionsMap, targetListElements } = await suggest()
  const [title, notes] = targetListElements.map(({ uuid }) => uuid)
  expect(suggestionsMap).toMatchObject({
    [field('title').uuid]: title,
    [field('notes').uuid]: notes,
    [field('stage').uuid]: null,
  })
  // Neither hours of work nor square metres are a price.
  const plan = { name: 'Plan', resourceType: 'project' } as const
  const listAllId = (await ask('POST workspaces/:workspaceAllId/lists', plan, { workspaceAllId: workspaceId })).id
  const ofPlan = await ask('GET lists/:listAllId/elements', { listAllId })
  const hours = ofPlan.find(({ resourceRole }) => resourceRole === 'workload') as ListElement
  const price = { name: 'Price', elementcategory: hours.elementcategory }
  await act('CREATE_LIST_ELEMENT', { listId: targetListAllId, uuid: createUUID() }, price)
  const size = createUUID()
  await act('CREATE_LIST_ELEMENT', { listId: listAllId, uuid: size }, { ...price, name: 'Size' })
  const planned = { listAllId, targetListAllId }
  const proposed = await ask('GET lists/:listAllId/elementMappingSuggestions/:targetListAllId', planned)
  expect(proposed.suggestionsMap).toMatchObject({ [hours.uuid]: null, [size]: null })
  const chosen = { ...suggestionsMap, [field('title').uuid]: notes, [field('notes').uuid]: null }
  await act(
    'MOVE_LIST_ENTRIES_TO_LIST',
    { listId },
    { listEntryUuids: [(await addEntry('Milk')).uuid], targetListId: targetListAllId, suggestionsMap: chosen },
  )
  expect([(await suggest()).suggestionsMap, (await ask('GET lists/:listAllId/lastTargetList', list))?.id]).toEqual([
    chosen,
    targetListAllId,
  ])

  const { elements } = await migrate({ elementUUID: field('stage').uuid, categoryRoles: { todo, done: doing } })
  expect(
    elements
      .find(({ resourceRole }) => resourceRole)
      ?.elementData?.predefinedCategories?.map(each => each.resourceRole),
  ).toEqual(['todo', 'done', null])
})
