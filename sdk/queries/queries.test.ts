/** What only one side answers, and how the store chooses between them. */
import { range } from 'es-toolkit'
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openList } from '../../server/lists/testing'
import { openReadingStore } from './testing'

async function openTasks(isKeeping: boolean) {
  const opened = await openList()
  const { ask, list, listId, field, url, signInSample } = opened
  const me = await ask('GET auth/currentuser')
  const titled = (title: string) => toValue(`${field('title').uuid}_text`, title)
  const add = (title: string, values = {}) =>
    ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...titled(title), ...values }, list)
  const dated = {
    ...toValue(`${field('dueDate').uuid}_date`, '2020-03-10'),
    ...toValue(`${field('assignments').uuid}_persons`, [me.id]),
  }
  const entries = [await add('Red car', dated), await add('Red van'), await add('Bike')] as const
  const store = await openReadingStore({ url, token: signInSample(), listIds: [listId], isKeeping })
  const at = ({ uuid }: ListEntry) => ({ ...list, entryAllId: uuid })
  return { ...opened, me, entries, store, add, titled, at }
}
const titlesOf = (entries: readonly ListEntry[] = []) => entries.map(({ displayString }) => displayString)

test('catching up tells pages what has happened to a list that is not kept, also of entries that memory never held', async () => {
  const { ask, list, listId, entries, store, add, addField, titled, at } = await openTasks(false)
  const [car, van, bike] = entries
  await store.load('LIST_ELEMENTS', 'load', { listId })
  await store.load('LIST_ENTRIES', 'loadViaUUID', { listId }, { uuids: [car.uuid, bike.uuid] })
  const fromDate = new Date().toISOString()
  async function catchUp(): Promise<string[]> {
    store.events.length = 0
    await store.command('updateRecentlyChangedResourcesOfList', { listId, fromDate })
    const name = ({ displayString, name, message }: Record<string, string>) => message ?? displayString ?? name
    return store.events.flatMap(event =>
      event.name === 'resourceChanged'
        ? Object.entries(event.changes).flatMap(([kind, told]) =>
            Array.isArray(told) ? told.map(each => `${kind} ${name(each)}`) : `${kind} ${event.resource}`,
          )
        : [],
    )
  }

  await ask('PUT lists/:listAllId/entries/:entryAllId', titled('Blue car'), at(car))
  for (const entry of [van, bike]) await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, at(entry))
  await ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', at(bike))
  await Promise.all([
    add('Tram'),
    addField('Number'),
    ask('POST users/me/lists/:listAllId/activities', { uuid: createUUID(), message: 'Hello' }, list),
  ])
  expect(await catchUp()).toEqual(
    expect.arrayContaining([
      'changed Blue car',
      'removed Red van',
      'deleted Bike',
      'added Tram',
      'added Number',
      'added Hello',
    ]),
  )
  const held = store.optimisticState.getData().get('LIST_ELEMENTS', { listId }) ?? {}
  expect(Object.keys(held)).toHaveLength((await ask('GET lists/:listAllId/elements', list)).length)

  await ask(
    'POST lists/:listAllId/entries-bulk',
    range(1001).map(() => ({ uuid: createUUID() })),
    list,
  )
  expect(await catchUp()).toContain('reloadNeeded LIST_ENTRIES')
})

test('the server finds tagged and assigned entries and counts days, and for a stranger none', async () => {
  const { ask, listId, field, me, entries, store, share } = await openTasks(true)
  const [tag, other] = await Promise.all(
    ['Later', 'Never'].map(name => ask('POST users/me/tags', { name, colorHex: '#336699' })),
  )
  await ask('POST users/me/tag-assignments', { listId, listEntryId: entries[1].id as number, tagId: tag?.id as number })
  const tagged = async (tagIds?: unknown[]) =>
    titlesOf((await store.load('GLOBAL_ENTRIES', 'loadForTagsView', {}, { tagIds })).listEntries)
  expect([await tagged(), await tagged([tag?.id]), await tagged([other?.id])]).toEqual([['Red van'], ['Red van'], []])

  const assigned = await store.load('GLOBAL_ENTRIES', 'loadForAssignmentsView', {}, { assignedToUserAllId: me.uuid })
  expect(titlesOf(assigned.listEntries.filter(entry => entry.listId === listId))).toEqual(['Red car'])
  const sources = [{ listId, dateElementId: field('dueDate').id }]
  const days = await store.load(
    'GLOBAL_ENTRIES',
    'loadAggregationsForCalendarView',
    {},
    { sources, range: { start: '2020-03-01', end: '2020-04-01' } },
  )
  expect(days.listEntriesTotalPerDay).toEqual({ '2020-03-10': 1 })

  const stranger = (await share('jonas')).ask
  const answers = await Promise.all([
    stranger('POST users/me/entries', { sources: [{ listId }] }),
    stranger('GET entries/search', { query: 'red', listIds: [listId] }),
    stranger('POST users/me/entries/assigned-to/:assignedToUserAllId', {}, { assignedToUserAllId: me.id }),
    stranger('POST users/me/entries/calendar', { sources, dateFrom: '2020-03-01', dateTo: '2020-04-01' }),
  ])
  expect(answers.map(({ listEntries }) => listEntries.filter(entry => entry.listId === listId))).toEqual([
    [],
    [],
    [],
    [],
  ])
})

test('without a connection the copy is searched and counted, but a board with sections is not to be had', async () => {
  const { listId, field, stages, store, faults } = await openTasks(true)
  faults.cut(true)
  await store.connectionChecker.checkConnection()
  const { load } = store
  const query = {
    left: { field: '<implicit>', term: 'red' },
    operator: 'NOT',
    right: { field: 'dueDate', term: '<2021' },
  }
  expect(titlesOf((await load('LIST_ENTRIES', 'luceneSearch', { listId }, { query })).entries)).toEqual(['Red van'])
  const pages = await load('GLOBAL_ENTRIES', 'luceneSearchSubentries', {}, { query, restrictToListIds: [0, listId] })
  expect(Object.values(pages.matchedEntries[listId] ?? {}).map(titlesOf)).toEqual([['Red van']])
  expect(
    titlesOf((await load('GLOBAL_ENTRIES', 'search', {}, { query: 'red', listIds: [listId] })).listEntries),
  ).toEqual(['Red car', 'Red van'])

  expect((await load('GLOBAL_ENTRIES', 'loadStatisticsForTodosApp', {})).byListId[listId]).toEqual({
    total: 3,
    open: 3,
    overdue: 1,
  })
  expect((await load('GLOBAL_ENTRIES', 'loadStatisticsForFormsApp', {}))[listId]).toMatchObject({
    users: 1,
    groups: 0,
    formViews: 0,
    entries: 3,
  })
  const projects = await load(
    'GLOBAL_ENTRIES',
    'loadAggregationsForProjectsDashboard',
    {},
    { sources: [{ listId }], defaultWorkload: 4 },
  )
  expect(projects).toMatchObject({ totalWorkload: 12, assignedToMe: { today: { total: 1 } } })
  const categories = await load('GLOBAL_ENTRIES', 'loadCategoriesByElementResourceRole', {}, { listIds: [listId] })
  expect(categories.stage.map(({ id }) => id)).toEqual(stages)

  // The copy has messages only: it would tell that nothing else has happened.
  await expect(load('LIST', 'loadActivities', { id: listId }, { filter: 1 })).rejects.toMatchObject({
    key: 'NOT_AVAILABLE_OFFLINE',
  })
  const board = { elementIdX: field('stage').id, elementIdY: field('assignments').id }
  await expect(load('LIST_ENTRIES', 'loadForKanbanView', { listId }, board)).rejects.toMatchObject({
    key: 'NOT_AVAILABLE_OFFLINE',
  })
})

test('the server is asked about a list that is not kept here, also by whoever is content with copies', async () => {
  const { ask, list, listId, store } = await openTasks(false)
  await ask('POST users/me/lists/:listAllId/activities', { uuid: createUUID(), message: 'Hello' }, list)
  const { listEntries } = await store.load('GLOBAL_ENTRIES', 'search', {}, { query: 'bike', loadFromCache: true })
  expect(titlesOf(listEntries)).toEqual(['Bike'])
  const question = { loadFromCache: true, filter: 2, query: 'hello' }
  const pages = await Promise.all([
    store.load('CURRENT_USER', 'loadActivities', {}, question),
    store.load('LIST', 'loadActivities', { id: listId }, question),
  ])
  expect(pages.map(({ activities }) => activities.map(({ message }) => message))).toEqual([['Hello'], ['Hello']])
})

test('a copy says what it lacks: entries that were archived before it, forms of other lists, and lists that it can’t search', async () => {
  const { ask, list, listId, entries, url, signInSample, faults, at } = await openTasks(true)
  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, at(entries[2]))
  await ask('POST lists/:listAllId/views', { uuid: createUUID(), name: 'Order', type: viewTypes.FORM }, list)
  const openDevice = (isKeeping: boolean) =>
    openReadingStore({ url, token: signInSample(), listIds: [listId], isKeeping })
  const keeping = await openDevice(true)
  const other = await openDevice(false)
  const all = { allowDeprecated: true }
  expect(await keeping.load('LIST_ENTRIES', 'load', { listId }, all)).toHaveLength(3)
  expect(await keeping.load('LIST_ENTRIES', 'count', { listId }, all)).toEqual({ total: 3, filteredTotal: 3 })

  const forms = (await other.load('GLOBAL_ENTRIES', 'loadStatisticsForFormsApp', {}))[listId]
  expect(forms).toEqual({ listId, formViews: 1, formViewId: expect.any(String) })
  faults.cut(true)
  await other.connectionChecker.checkConnection()
  const found = await other.load('GLOBAL_ENTRIES', 'search', {}, { query: 'red', listIds: [listId] })
  expect(found).toMatchObject({ listEntries: [], missingListIds: [listId] })
})

test.each([
  ['load', { sources: [] }, 'buildEntriesFromSources'],
  ['loadAll', { sources: [] }, 'globalEntriesLoader.loadAll'],
  ['search', { query: 'red', loadFromCache: true }, 'loadGlobalSearchResultsFromCache'],
] as const)('a later %s under the same key ends the one that runs', async (name, question, request) => {
  const { store } = await openTasks(true)
  const load = () => store.load('GLOBAL_ENTRIES', name, {}, { ...question, abortKey: 'view' } as never)
  await load()
  expect(await Promise.allSettled([load(), load()])).toMatchObject([
    { reason: { message: `${request} was aborted (view).` } },
    { status: 'fulfilled' },
  ])
})

test('notebooks and agencies are described by the lists in them', async () => {
  const { ask, url, signInSample } = await openList()
  async function addWorkspace(resourceType: string, listTypes: string[]) {
    const workspaceAllId = (await ask('POST workspaces', { name: 'Ours', resourceType })).id
    const present = await ask('GET workspaces/:workspaceAllId/lists', { workspaceAllId })
    const listIds: number[] = []
    for (const type of listTypes) {
      const made = present.find(list => list.resourceType === type)
      const listAllId = (
        made ??
        (await ask('POST workspaces/:workspaceAllId/lists', { name: type, resourceType: type }, { workspaceAllId }))
      ).id
      await ask('POST lists/:listAllId/entries', { uuid: createUUID() }, { listAllId })
      listIds.push(listAllId)
    }
    return { id: workspaceAllId, listIds }
  }
  const notebook = await addWorkspace('notebook', ['notesList', 'taskList'])
  const agency = await addWorkspace('agency', ['jobs'])
  const { load } = await openReadingStore({
    url,
    token: signInSample(),
    listIds: [...notebook.listIds, ...agency.listIds],
    isKeeping: true,
  })
  expect(await load('GLOBAL_ENTRIES', 'loadStatisticsForQuillbrookApp', {})).toEqual({
    [notebook.id]: expect.objectContaining({
      name: 'ours',
      numberOfPages: 1,
      numberOfTasks: 1,
      updatedBy: 'Mara Lindqvist',
      wasSynchronizedAtLeastOnce: true,
    }),
  })
  const agencies = await load('GLOBAL_ENTRIES', 'loadAggregationsForRecruitingDashboard', {})
  expect(agencies).toEqual({
    [agency.id]: {
      perList: expect.objectContaining({ [agency.listIds[0] as number]: expect.objectContaining({ count: 1 }) }),
    },
  })
})
