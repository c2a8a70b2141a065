import { range } from 'es-toolkit'
import { describe, expect, test } from 'vitest'
import type { Activity } from '#contract/activities'
import type { Checklist, EntryValues } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { withoutMovedOriginals } from '#shared/activities/feed'
import { activityTypes } from '#shared/constants/data-model/activities'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import activityTables from './activities.tables'
import { openTalk, type Talk } from './testing'

const { TYPE, CREATED_IN } = activityTypes

const shopping = (...items: string[]): Checklist[] => [
  {
    uuid: 'c',
    name: 'Shop',
    items: items.map(item => ({ text: item.replace('x ', ''), checked: item.startsWith('x ') })),
  },
]

/** Milk and Jam are there, Milk with a checklist. */
async function openTasks() {
  const talk = await openTalk()
  const milk = await talk.addEntry('Milk')
  const jam = await talk.addEntry('Jam')
  const one = { listId: talk.listId, uuid: milk.uuid }
  await talk.act('UPDATE_CHECKLISTS_OF_LIST_ENTRY', one, shopping('a', 'b', 'c'))
  return {
    ...talk,
    milk,
    jam,
    one,
    both: { listEntryUuids: [milk.uuid, jam.uuid] },
    update: (values: EntryValues) => talk.act('UPDATE_LIST_ENTRY', one, values),
    check: (...items: string[]) => talk.act('UPDATE_CHECKLISTS_OF_LIST_ENTRY', one, shopping(...items)),
  }
}
type Tasks = Awaited<ReturnType<typeof openTasks>>

const bulk = (type: Activity['type'], more?: object) => ({
  type,
  isBulk: true,
  bulk_rowcount: 2,
  created_in: CREATED_IN.LIST,
  ...more,
})
const item = (type: Activity['type'], text: string) => ({
  type,
  changedData: { checklist: { name: 'Shop' }, checklistItem: { text } },
})

describe('what is recorded', () => {
  test.each<[string, (tasks: Tasks) => Promise<unknown>, object[]]>([
    [
      'two values at once',
      ({ update, titled, staged }) => update({ ...titled('Oat milk'), ...staged(2) }),
      [
        {
          type: TYPE.UPDATED_AT,
          listEntryDisplayString: 'Oat milk',
          userDisplayname: 'Mara Lindqvist',
          changedData: { text: { valueFrom: 'Milk' } },
        },
        {
          changedData: {
            categories: {
              valueFromAsStrings: ['To do'],
              valueToAsStrings: ['Done'],
              valueFromIsDone: false,
              valueToIsDone: true,
            },
          },
        },
      ],
    ],
    [
      'a date',
      ({ update, field }) => update(toValue(`${field('dueDate').uuid}_date`, '2031-03-03')),
      [{ changedData: { date: { valueFrom: null, valueTo: { date: '2031-03-03', hasTime: false } } } }],
    ],
    ['the same value again', ({ update, titled }) => update(titled('Milk')), []],
    [
      'another place in the order',
      ({ act, one, jam }) => act('REORDER_LIST_ENTRY', one, { beforeAnchorUuid: jam.uuid }),
      [],
    ],
    ['an item that is ticked', ({ check }) => check('a', 'x b', 'c'), [item(TYPE.CHECKED_CHECKLIST_ITEM, 'b')]],
    ['an item put in between', ({ check }) => check('a', 'n', 'b', 'c'), [item(TYPE.ADDED_CHECKLIST_ITEM, 'n')]],
    ['an item taken out', ({ check }) => check('b', 'c'), [item(TYPE.REMOVED_CHECKLIST_ITEM, 'a')]],
    ['items that are sorted', ({ check }) => check('c', 'a', 'b'), []],
    ['several items', ({ check }) => check('x a', 'b', 'x c'), [{ type: TYPE.UPDATED_MULTIPLE_CHECKLIST_ITEMS }]],
    [
      'one value of many entries',
      ({ act, listId, both, field, stages }) =>
        act(
          'BULK_ACTION_LIST_ENTRIES',
          { listId },
          { ...both, listElementId: field('stage').id, bulkAction: 'set', value: stages[1] },
        ),
      [bulk(TYPE.BULK_COUNT, { elementId: expect.any(Number) })],
    ],
    ['copies', ({ act, listId, both }) => act('COPY_LIST_ENTRIES', { listId }, both), [bulk(TYPE.COPIED_AT)]],
    [
      'many archived',
      ({ act, listId, both }) => act('DEPRECATE_LIST_ENTRIES', { listId }, both),
      [bulk(TYPE.DELETED_ENTRIES, { changedData: { areArchived: true } })],
    ],
    [
      'an entry changed and deleted in one go',
      ({ ask, one, titled }) => {
        const steps = [['UPDATE_LIST_ENTRY', titled('Tea')], ['DEPRECATE_LIST_ENTRY'], ['DELETE_LIST_ENTRY']] as const
        return ask('POST actions', {
          actions: steps.map(([action, payload = {}]) => ({ uuid: createUUID(), action, identifiers: one, payload })),
        })
      },
      [{ type: TYPE.DELETED_AT, listEntryDisplayString: 'Tea' }],
    ],
    [
      'the last task for which another one waits',
      async ({ act, field, listId, jam, milk, update, staged }) => {
        const { uuid } = field('dependencies')
        for (const stage of [2, 0] as const) await update(staged(stage))
        await act('UPDATE_LIST_ENTRY', { listId, uuid: jam.uuid }, toValue(`${uuid}_references`, [milk.uuid]))
        await update(staged(2))
      },
      [
        { type: TYPE.UPDATED_AT },
        { type: TYPE.UPDATED_AT },
        { changedData: { references: { valueToAsStrings: ['Milk'] } } },
        { type: TYPE.UPDATED_AT },
        { type: TYPE.ALL_DEPENDENCIES_ARE_DONE, listEntryDisplayString: 'Jam' },
      ],
    ],
    [
      'an entry that got its title after it was linked',
      async ({ act, addEntry, field, listId, update, titled }) => {
        const { uuid } = await addEntry('')
        await update(toValue(`${field('dependencies').uuid}_references`, [uuid]))
        await act('UPDATE_LIST_ENTRY', { listId, uuid }, titled('Butter'))
      },
      [
        { type: TYPE.CREATED_AT },
        { changedData: { references: { valueToAsStrings: ['Butter'] } } },
        { type: TYPE.UPDATED_AT },
      ],
    ],
    [
      'a new field',
      ({ addField }) => addField('Number'),
      [{ type: TYPE.CREATED_AT, created_in: CREATED_IN.LIST_ELEMENT, elementName: 'Number' }],
    ],
    [
      'a list that is renamed and shared',
      async ({ act, listId, share }) => {
        await act('UPDATE_LIST', { id: listId }, { name: 'Chores' })
        await share('jonas', 'listUser')
      },
      [
        {
          type: TYPE.UPDATED_AT,
          created_in: CREATED_IN.LIST,
          changedData: { name: { valueFrom: 'Tasks', valueTo: 'Chores' } },
        },
        { type: TYPE.ADDED_USER_TO_LIST, changedData: { user: { fullname: 'Jonas Weber' } } },
      ],
    ],
  ])('%s', async (_, change, expected) => {
    const tasks = await openTasks()
    const last = (await tasks.history()).at(-1)?.id as number
    await change(tasks)
    expect((await tasks.history()).filter(({ id = 0 }) => id > last)).toMatchObject(expected)
  })
})

test('nobody reads of fields, entries or titles that are hidden from him', async () => {
  const { act, ask, share, addField, addEntry, history, field, listId, workspaceId, titled, staged, stages, list } =
    await openTalk()
  const other = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Plans' }, { workspaceAllId: workspaceId })
  const [title] = await ask('GET lists/:listAllId/elements', { listAllId: other.id })
  const plan = await act(
    'CREATE_LIST_ENTRY',
    { listId: other.id, uuid: createUUID() },
    toValue(`${title?.uuid}_text`, 'secret plan'),
  )
  const notes = await addField('Textfield')
  const link = await addField('References', { childListUUID: other.uuid })
  const seen = await addEntry('Milk')
  const eggs = await addEntry('Eggs')
  const hidden = await addEntry('secret task', staged(2))
  await act(
    'UPDATE_LIST_ENTRY',
    { listId, uuid: seen.uuid },
    { ...toValue(`${notes.uuid}_text`, 'secret note'), ...toValue(`${link.uuid}_references`, [plan.uuid]) },
  )
  const comment = await act(
    'CREATE_LIST_ENTRY_COMMENT',
    { listId, listEntryUuid: hidden.uuid, uuid: createUUID() },
    { message: 'secret word' },
  )
  await act(
    'CREATE_LIST_ENTRIES_BULK',
    { listId },
    { entries: ['secret 1', 'secret 2'].map(name => ({ uuid: createUUID(), ...titled(name), ...staged(2) })) },
  )
  const { id: vault } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'secret list' },
    { workspaceAllId: workspaceId },
  )
  await act(
    'MOVE_LIST_ENTRIES_TO_LIST',
    { listId },
    { listEntryUuids: [eggs.uuid], targetListId: vault as number, deprecateSourceEntries: true },
  )
  const jonas = await share('jonas', 'listUser', {
    elementRestrictions: { mode: 'denyList', elementIds: [notes.id] },
    entryRestrictions: {
      filter: { AND: { TERMS: [{ elementId: field('stage').id, filterCategories: [stages[0]], modus: 'contains' }] } },
    },
  })

  const answers = [
    await history(jonas.ask),
    (await jonas.ask('GET workspaces/:workspaceAllId/activities', { workspaceAllId: workspaceId })).activities,
    (await jonas.ask('GET users/me/activities')).activities,
    (await jonas.ask('POST lists/:listAllId/activities/sync', {}, list)).activities,
  ]
  for (const activities of answers) {
    expect(JSON.stringify(activities)).not.toContain('secret')
    expect(activities.filter(({ isBulk, elementId }) => isBulk || elementId === notes.id)).toEqual([])
    expect(activities.filter(({ listEntryId }) => listEntryId === seen.id)).toHaveLength(2)
    expect(activities.filter(({ listEntryId }) => listEntryId === eggs.id)).toHaveLength(2)
  }
  expect((await jonas.ask('GET lists/:listAllId/activities', { ...list, query: 'secret' })).total).toBe(0)
  expect(
    (await jonas.ask('GET lists/:listAllId/activities/:activityAllId', { ...list, activityAllId: comment.uuid })).error,
  ).toBeDefined()
  expect(JSON.stringify(await history()).match(/secret (plan|note|word|list)/g)).toHaveLength(4)
})

test('what happens to many at once stands in the history of each, and in the feed of whoever sees only some', async () => {
  const { act, ask, list, listId, field, stages, share, history, milk, jam, both } = await openTasks()
  const first = { elementId: field('title').id, text: 'Milk', modus: 'contains' }
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter: { AND: { TERMS: [first] } } } })
  await jonas.ask('POST users/me/subscriptions/lists/:listAllId', {}, list)
  const isNew = await history().then(former => {
    const known = new Set(former.map(({ id }) => id))
    return ({ id }: Activity) => !known.has(id)
  })
  await act(
    'BULK_ACTION_LIST_ENTRIES',
    { listId },
    { ...both, listElementId: field('stage').id, bulkAction: 'set', value: [stages[1]] },
  )
  await act('DEPRECATE_LIST_ENTRIES', { listId }, both)
  await act('RESTORE_LIST_ENTRIES', { listId }, both)

  const ofEach = [
    {
      type: TYPE.UPDATED_AT,
      isBulk: false,
      changedData: { categories: { valueToAsStrings: ['In progress'], bulkAction: 1 } },
    },
    { type: TYPE.DEPRECATED_AT },
    { type: TYPE.RESTORED_AT },
  ]
  for (const { uuid } of [milk, jam]) {
    const { activities } = await ask('GET lists/:listAllId/entries/:entryAllId/activities', {
      ...list,
      entryAllId: uuid,
    })
    expect(activities.filter(isNew).reverse()).toMatchObject(ofEach)
  }
  expect((await history()).filter(isNew)).toMatchObject([
    bulk(TYPE.BULK_COUNT),
    bulk(TYPE.DELETED_ENTRIES),
    bulk(TYPE.BULK_COUNT, { changedData: { areRestored: true } }),
  ])
  expect((await history(jonas.ask)).filter(isNew)).toMatchObject(
    ofEach.map(each => ({ ...each, listEntryDisplayString: 'Milk' })),
  )
  const { notifications } = await jonas.ask('GET users/me/notifications', { direction: 'asc' })
  expect(notifications.filter(({ activityType }) => activityType !== TYPE.ADDED_USER_TO_LIST)).toMatchObject(
    ofEach.map(({ type }) => ({ activityType: type, listEntryDisplayString: 'Milk' })),
  )
})

test('an entry that comes back from the archive is named, however many lie below it', async () => {
  const { act, listId, field, titled, one, milk, history } = await openTasks()
  for (const name of ['Oat', 'Goat'])
    await act('CREATE_SUBENTRY', one, {
      subentry: { uuid: createUUID(), ...titled(name) },
      listElementUuid: field('subtasks').uuid,
    })
  await act('DEPRECATE_LIST_ENTRY', one, {})
  await act('RESTORE_LIST_ENTRIES', { listId }, { listEntryUuids: [milk.uuid] })
  const restored = { type: TYPE.RESTORED_AT, listEntryDisplayString: 'Milk' }
  expect((await history()).slice(-2)).toMatchObject([restored, bulk(TYPE.BULK_COUNT)])
})

async function addListWith(talk: Talk, name: 'jonas') {
  const { id } = await talk.ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Later', resourceType: 'taskList' },
    { workspaceAllId: talk.workspaceId },
  )
  const person = await talk.share(name)
  await talk.act(
    'CREATE_LIST_ACCESS',
    { listId: id },
    { uuid: createUUID(), userUUID: person.uuid, roleId: 'readOnlyListUser' },
  )
  return { targetListId: id, person }
}

test('comments move with their entry, and whoever reads them there can open their files', async () => {
  const talk = await openTalk()
  const { act, addEntry, listId, url, signInSample } = talk
  const { targetListId, person } = await addListWith(talk, 'jonas')
  const entry = await addEntry('Milk')
  const body = new FormData()
  body.set('file', new File(['2 litres'], 'order.txt'))
  const as = (token: string) => ({ authorization: `Bearer ${token}` })
  const file: StoredFile = await (
    await fetch(`${url}/api/v1/lists/${listId}/files`, { method: 'POST', body, headers: as(signInSample()) })
  ).json()
  const write = (payload: object) =>
    act(
      'CREATE_LIST_ENTRY_COMMENT',
      { listId, listEntryUuid: entry.uuid, uuid: createUUID() },
      { message: '', ...payload },
    )
  const question = await write({ message: 'How much?', created_at: '2020-01-01T00:00:00.000Z' })
  await write({ parentUUID: question.uuid, enrichments: [{ type: 'File', fileId: file.id }] })
  await act(
    'MOVE_LIST_ENTRIES_TO_LIST',
    { listId },
    { listEntryUuids: [entry.uuid], targetListId, deprecateSourceEntries: true },
  )

  const [arrival, answer, asked] = (
    await person.ask('GET lists/:listAllId/activities', { listAllId: targetListId, created_in: [2] })
  ).activities
  expect(arrival?.changedData).toMatchObject({
    listEntryFrom: { isListEntryDeprecated: true },
    listFrom: { name: '…' },
    listTo: { name: 'Later' },
  })
  expect(asked).toMatchObject({ message: 'How much?', origin_created_at: '2020-01-01T00:00:00.000Z' })
  expect(answer?.parentUUID).toBe(asked?.uuid)
  const download = (id: unknown) => fetch(`${url}/api/v1/files/${id}`, { headers: as(person.token) })
  expect(answer?.enrichments?.[0]?.fileId).toBe(file.id)
  expect(await (await download(file.id)).text()).toBe('2 litres')
})

test('a search finds a comment once after its entry has moved, in each copy that lives, and in the archive as well', async () => {
  const talk = await openTalk()
  const { act, addEntry, ask, listId } = talk
  const { targetListId } = await addListWith(talk, 'jonas')
  const { uuid } = await addEntry('Milk')
  await act('CREATE_LIST_ENTRY_COMMENT', { listId, listEntryUuid: uuid, uuid: createUUID() }, { message: 'How much?' })
  const move = async (from: number, to: number, listEntryUuid: string, deprecateSourceEntries: boolean) => {
    const payload = { listEntryUuids: [listEntryUuid], targetListId: to, deprecateSourceEntries }
    const [moved] = await act('MOVE_LIST_ENTRIES_TO_LIST', { listId: from }, payload)
    return moved?.uuid as string
  }
  const search = async () => {
    const question = { filter: activityTypes.FILTER.COMMENTS, query: 'how much' }
    const { activities } = await ask('GET users/me/activities', question)
    return withoutMovedOriginals(activities).map(found => found.listId)
  }
  const moved = await move(listId, targetListId, uuid, true)
  expect(await search()).toEqual([targetListId])
  const copy = await move(targetListId, listId, moved, false)
  expect(await search()).toEqual([listId, targetListId])
  await act('DEPRECATE_LIST_ENTRY', { listId: targetListId, uuid: moved }, {})
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: copy }, {})
  expect(await search()).toEqual([listId])
})

test('a page of long messages comes whole, with those that they answer, and is searched without accents', async () => {
  const { ask, list, url, signInSample } = await openTalk()
  const write = (message: string, parentUUID?: string) =>
    ask('POST users/me/lists/:listAllId/activities', { message, ...(parentUUID && { parentUUID }) }, list)
  const question = await write('Où ?')
  for (let count = 0; count < 12; count++) await write(`${count} ${'École '.repeat(3000)}`, question.uuid)

  // MessagePack can't be written in parts: the answer says what it is.
  const accept = 'application/msgpack'
  const headers = { authorization: `Bearer ${signInSample()}`, accept }
  const page = 'limit=12&includeParentActivities=true&query=ecole'
  const response = await fetch(`${url}/api/v1/lists/${list.listAllId}/activities?${page}`, { headers })
  expect(response.headers.get('content-type')).toBe('application/json')
  const { activities, ...rest } = await response.json()
  expect(activities.map(({ message }: Activity) => Number.parseInt(message ?? '', 10))).toEqual(range(11, -1, -1))
  expect(rest).toEqual({ total: 12, skipped: 0, thereAreMoreResults: false, parentActivitiesByUuid: {} })
  const all = await ask('GET lists/:listAllId/activities', { ...list, limit: 100, includeParentActivities: true })
  expect(all.parentActivitiesByUuid).toMatchObject({ [question.uuid]: { message: 'Où ?' } })
})

test('a table that is made anew keeps its rows, and the triggers that others have put on it', async () => {
  const { ask, list, runtime, history } = await openTalk()
  await ask('POST users/me/lists/:listAllId/activities', { message: 'Hello' }, list)
  const { database } = runtime
  const findAttached = () =>
    database.prepare("SELECT sql FROM sqlite_schema WHERE tbl_name = 'activities'").all().length
  const before = { attached: findAttached(), history: await history() }
  database.exec('PRAGMA foreign_keys = OFF')
  for (const step of activityTables.steps) if (typeof step !== 'string') step(database)
  expect({ attached: findAttached(), history: await history() }).toEqual(before)
})

test('a guest writes under the name of the way by which he came', async () => {
  const talk = await openTalk()
  const { act, ask, signIn, list, listId } = talk
  const { targetListId } = await addListWith(talk, 'jonas')
  for (const id of [listId, targetListId]) await act('PUBLISH_LIST', { id }, { roleId: 'commentOnlyListUser' })
  const uuid = createUUID()
  const password = 'green7kettle'
  await ask(
    'POST lists/:listAllId/accesses',
    { uuid, roleId: 'listUser', provider: 'password', providerData: { name: 'Neighbours', password } },
    list,
  )
  const { token } = await signIn('')('PUT auth/accesses/:accessAllId/password', { password }, { accessAllId: uuid })
  const greet = (as: string, place: typeof list) =>
    signIn(as)('POST users/me/lists/:listAllId/activities', { message: 'Hello' }, place)
  expect(
    await Promise.all([greet('', list), greet(token, list), greet(token, { listAllId: targetListId })]),
  ).toMatchObject([
    { userId: null, originProvider: 'public' },
    { userId: null, originProvider: 'passwordAccess', originData: { accessName: 'Neighbours' } },
    { userId: null, originProvider: 'public' },
  ])
})

test('a comment is found by its short id', async () => {
  const { ask, list } = await openTalk()
  const said = await ask('POST users/me/lists/:listAllId/activities', { message: 'Hello' }, list)
  const find = (activityAllId = '') => ask('GET lists/:listAllId/activities/:activityAllId', { ...list, activityAllId })
  expect(await find(said.shortId)).toEqual(said)
  expect((await find(`${said.shortId}x`)).error?.statusCode).toBe(404)
})

test('the administrators of an organization read who came, and what became of its groups', async () => {
  const { act, ask, share } = await openTalk()
  const { primaryOrganizationId: organizationId } = await ask('GET users/me/organizations')
  const jonas = await share('jonas')
  await act(
    'CREATE_ORGANIZATION_ACCESS',
    { organizationId },
    { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationUser' },
  )
  const { id } = await act('CREATE_GROUP', { organizationId }, { uuid: createUUID(), name: 'Sales' })
  await act('ADD_GROUP_USER', { id, organizationId }, { userId: jonas.userId })
  expect((await ask('GET organizations/:organizationId/activities', { organizationId })).activities).toMatchObject([
    { type: TYPE.ADDED_USER_TO_GROUP, changedData: { groupName: 'Sales', userDisplayname: 'Jonas Weber' } },
    { type: TYPE.CREATED_ORGANIZATION_GROUP },
    { type: TYPE.ADDED_USER_TO_ORGANIZATION, userDisplayname: 'Mara Lindqvist' },
  ])
  expect((await jonas.ask('GET organizations/:organizationId/activities', { organizationId })).error?.statusCode).toBe(
    403,
  )
})
