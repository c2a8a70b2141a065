/** Every change of entries by its own address: once, and again as if the answer had been lost. */
import { countBy } from 'es-toolkit'
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID, makeRandom } from '#shared/utils/random'
import { accounts } from '../accounts'
import { openList } from '../lists/testing'
import type { Caller } from '../runtime'
import type { AskAs } from '../testing'
import outdatedReferences from './outdated-references.service'

const { uuid } = makeRandom(1)
const [milk, bread, jam, butter, tea, coffee, form] = Array.from({ length: 7 }, uuid) as [
  string,
  string,
  string,
  string,
  string,
  string,
  string,
]

async function openKitchen() {
  const opened = await openList()
  const { ask, list, field, signIn, signInSample, workspaceId } = opened
  const [title, due, tree, waits] = ['title', 'dueDate', 'subtasks', 'dependencies'].map(role => field(role).uuid) as [
    string,
    string,
    string,
    string,
  ]
  const named = (entryAllId: string) => ({ ...list, entryAllId })
  const other = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Cellar', resourceType: 'taskList' },
    { workspaceAllId: workspaceId },
  )
  const entry = (id: string, name: string, more: object = {}) => ({
    uuid: id,
    ...toValue(`${title}_text`, name),
    ...more,
  })
  const read = async (listAllId = list.listAllId) => {
    const entries = await ask(
      'POST lists/:listAllId/entries/filter',
      { orderBy: { column: 'sortOrder', direction: 'asc' } },
      { listAllId },
    )
    return entries.map(({ displayString }) => displayString)
  }
  /** As a store sends it: with the action's uuid. */
  const twice = async <T>(send: (ask: AskAs) => Promise<T>): Promise<T> => {
    const sender = signIn(signInSample(), { actionUuid: createUUID() })
    const first = await send(sender)
    expect(first).not.toHaveProperty('error')
    expect(await send(sender)).toEqual(first)
    return first
  }
  return { ...opened, title, due, tree, waits, named, entry, read, twice, other: other.id }
}

test('entries are made, sorted, archived, restored, copied and moved to other lists', async () => {
  const { list, named, entry, read, twice, other, field, stages } = await openKitchen()
  await twice(ask => ask('POST lists/:listAllId/entries', entry(milk, 'Milk'), list))
  await twice(ask => ask('POST lists/:listAllId/entries-bulk', [entry(bread, 'Bread'), entry(jam, 'Jam')], list))
  await twice(ask =>
    ask('POST lists/:listAllId/forms/:viewAllId/entries', entry(form, 'Form'), { ...list, viewAllId: 1 }),
  )
  expect(await read()).toEqual(['Form', 'Milk', 'Bread', 'Jam'])

  await twice(ask => ask('PUT lists/:listAllId/entries/:entryAllId', entry(form, 'Salt'), named(form)))
  const sorted = await twice(ask =>
    ask('PUT lists/:listAllId/entries/:entryAllId/sort', { beforeAnchorUuid: bread }, named(form)),
  )
  expect(sorted).toMatchObject({ entry: { displayString: 'Salt' }, entries: [] })
  await twice(ask => ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, named(milk)))
  expect(await read()).toEqual(['Bread', 'Salt', 'Jam'])
  await twice(ask => ask('PUT lists/:listAllId/deprecated-entries/:entryAllId/restore', named(milk)))
  await twice(ask => ask('PUT lists/:listAllId/deprecated-entries/:entryAllId/restore', named(milk)))

  const changed = await twice(ask =>
    ask(
      'PUT lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction',
      { selectAll: true, listEntryUuids: [milk], value: [stages[2]] },
      { ...list, elementAllId: field('stage').uuid, bulkAction: 'set' },
    ),
  )
  expect(changed).toHaveLength(3)
  await twice(ask =>
    ask('PUT lists/:listAllId/entries/sort', { orderBy: [{ elementId: field('title').id, direction: 'asc' }] }, list),
  )
  expect(await read()).toEqual(['Bread', 'Jam', 'Milk', 'Salt'])

  await twice(ask => ask('PUT lists/:listAllId/entries-bulk/copy', { listEntryUuids: [jam] }, list))
  expect(await read()).toEqual(['Bread', 'Jam', 'Jam', 'Milk', 'Salt'])
  await twice(ask =>
    ask(
      'PUT lists/:listAllId/entries-bulk/move',
      { listEntryUuids: [jam, milk], targetListId: other, deprecateSourceEntries: true },
      list,
    ),
  )
  expect([await read(), await read(other)]).toEqual([
    ['Bread', 'Jam', 'Salt'],
    ['Jam', 'Milk'],
  ])

  const archiveAll = () =>
    twice(ask =>
      ask('PUT lists/:listAllId/entries-bulk/deprecate', { listEntryUuids: [], shouldDeleteAll: true }, list),
    )
  await archiveAll()
  await twice(ask =>
    ask('PUT lists/:listAllId/entries-bulk/restore', { listEntryUuids: [], shouldRestoreAll: true }, list),
  )
  // What has moved lives on in the other list.
  expect(await read()).toEqual(['Bread', 'Jam', 'Salt'])
  await archiveAll()
  await twice(ask => ask('PUT lists/:listAllId/entries-bulk/restore', { listEntryUuids: [bread] }, list))
  await twice(ask => ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', named(milk)))
  expect(
    await twice(ask => ask('PUT lists/:listAllId/entries-bulk/delete', { listEntryUuids: [jam, bread] }, list)),
  ).toEqual([{ listId: list.listAllId, uuid: jam }])
  expect(await read()).toEqual(['Bread'])
})

test('entries lie below each other, and checklists become such', async () => {
  const { ask, list, named, entry, twice, tree } = await openKitchen()
  const pathsOf = async () =>
    (await ask('POST lists/:listAllId/entries/filter', {}, list)).map((each: ListEntry) => [
      each.displayString,
      each[`${tree}_path`],
    ])
  const below = { ...list, parentEntryAllId: bread, elementAllId: tree }
  await ask('POST lists/:listAllId/entries', entry(bread, 'Breakfast'), list)
  await twice(ask =>
    ask('POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries', entry(jam, 'Jam'), below),
  )
  await twice(ask =>
    ask('POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries', entry(butter, 'Butter'), {
      ...below,
      beforeAnchorUuid: 'null',
    }),
  )
  const lines = [{ entry: entry(tea, 'Drinks') }, { entry: entry(coffee, 'Coffee'), targetDepth: 2 }]
  await twice(ask =>
    ask('POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries-bulk', lines, below),
  )
  const moved = await twice(ask =>
    ask(
      'PUT lists/:listAllId/entries/:entryAllId/path',
      { elementAllId: tree, beforeAnchorAllId: null, targetDepth: 0 },
      named(jam),
    ),
  )
  expect(moved.entries.length).toBeGreaterThan(1)
  const checklist = { uuid: milk, name: 'Extras', items: [{ text: 'Honey', checked: false }] }
  await twice(ask => ask('PUT lists/:listAllId/entries/:entryAllId/checklists', [checklist], named(jam)))
  const conversion = { ...named(jam), checklistUuid: milk, elementAllId: tree }
  const { listEntry } = await twice(ask =>
    ask(
      'PUT lists/:listAllId/entries/:entryAllId/checklists/:checklistUuid/convert-to-subentries/:elementAllId',
      conversion,
    ),
  )
  expect(listEntry.checklists).toEqual([])
  expect(await pathsOf()).toEqual([
    ['Breakfast', '00000002'],
    ['Jam', '00000001'],
    ['Butter', '00000002.00000001'],
    ['Drinks', '00000002.00000002'],
    ['Coffee', '00000002.00000002.00000001'],
    ['Honey', '00000001.00000001'],
  ])
})

test('what begins too early moves as far as what it waits for asks, and takes along what waits for it', async () => {
  const { ask, list, entry, due, waits, twice } = await openKitchen()
  const on = (date: string, endDate: string | null, awaited: string[], tags = {}) => ({
    ...toValue(`${due}_date`, date),
    ...toValue(`${due}_endDate`, endDate),
    ...toValue(`${waits}_references`, awaited),
    ...toValue(`${waits}_tags`, tags),
  })
  await ask(
    'POST lists/:listAllId/entries-bulk',
    [
      entry(milk, 'First', on('2031-03-03', '2031-03-05', [])),
      entry(bread, 'Too early', on('2031-03-04', '2031-03-06', [milk])),
      entry(jam, 'Two days after that', on('2031-03-07', null, [bread], { [bread]: { type: 'sf', lag: '2 days' } })),
      entry(tea, 'Late enough', on('2031-04-01', null, [milk])),
      entry(coffee, 'Starts with the first', on('2031-03-01', null, [milk], { [milk]: { type: 'ss' } })),
    ],
    list,
  )
  await twice(ask =>
    ask(
      'PUT lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId',
      {},
      { ...list, dependencyElementAllId: waits, dateElementAllId: due },
    ),
  )
  const entries = await ask('POST lists/:listAllId/entries/filter', {}, list)
  expect(entries.map(each => [each[`${due}_date`], each[`${due}_endDate`]])).toEqual([
    ['2031-03-03', '2031-03-05'],
    ['2031-03-06', '2031-03-08'],
    ['2031-03-11', null],
    ['2031-04-01', null],
    ['2031-03-03', null],
  ])
})

test('entries follow what they refer to in other lists: its title, its archiving, its end', async () => {
  const { ask, list, entry, named, other, addField } = await openKitchen()
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', { listAllId: other })
  const { uuid: field } = await addField('References', { childListUUID })
  const [title] = await ask('GET lists/:listAllId/elements', { listAllId: other })
  const shelf = { listAllId: other, entryAllId: jam }
  const titled = (text: string) => toValue(`${title?.uuid}_text`, text)
  await ask('POST lists/:listAllId/entries', { uuid: jam, ...titled('Shelf') }, { listAllId: other })
  await ask('POST lists/:listAllId/entries', entry(milk, 'Milk', toValue(`${field}_references`, [jam])), list)
  const { nextWatermark } = await ask('POST lists/:listAllId/entries/sync', {}, list)
  /** What a copy on a device gets. */
  const readNew = async () => {
    const { listEntries } = await ask(
      'POST lists/:listAllId/entries/sync',
      { watermark: nextWatermark ?? undefined },
      list,
    )
    return listEntries.map(each =>
      each[`${field}_references_sort`]?.map(copy => [copy.displayString, Boolean(copy.deprecated_at)]),
    )
  }

  await ask('PUT lists/:listAllId/entries/:entryAllId', {}, shelf)
  expect(await readNew()).toEqual([])
  await ask('PUT lists/:listAllId/entries/:entryAllId', titled('Upper shelf'), shelf)
  expect(await readNew()).toEqual([[['Upper shelf', false]]])
  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, shelf)
  expect(await readNew()).toEqual([[['Upper shelf', true]]])
  await ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', shelf)
  expect(await readNew()).toEqual([[]])
  expect((await ask('GET lists/:listAllId/entries/:entryAllId', named(milk)))[`${field}_references`]).toEqual([])
})

test('changes that are joined with what is there do not let a field grow without end', async () => {
  const { ask, list, named, entry, field } = await openKitchen()
  await ask('POST lists/:listAllId/entries', entry(milk, 'Milk'), list)
  const people = (...ids: number[]) => toValue(`${field('assignments').uuid}_persons`, ids)
  const assign = (first: number) => {
    const others = Array.from({ length: 6000 }, (_, index) => first + index)
    return ask('PUT lists/:listAllId/entries/:entryAllId', { ...people(...others), seen: people() }, named(milk))
  }
  expect((await assign(1)).error).toBeUndefined()
  expect(await assign(10_000)).toMatchObject({ error: { code: 'C21' } })
})

test('a change of very many entries lets others in between, and is still one: in the tree, in the history, when repeated', async () => {
  const { ask, list, entry, field, twice, tree, title } = await openKitchen()
  const entries = Array.from({ length: 2990 }, (_, index) => entry(createUUID(), `${10_000 + index}`))
  await ask('POST lists/:listAllId/entries-bulk', entries, list)
  const children = Array.from({ length: 20 }, () => createUUID())
  const parents = entries.slice(2480, 2485).map(({ uuid }) => uuid)
  for (const parentEntryAllId of parents)
    await ask(
      'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries-bulk',
      children.splice(0, 4).map(uuid => ({ entry: { uuid } })),
      { ...list, parentEntryAllId, elementAllId: tree },
    )
  const readBranches = async () => {
    const read = parents.map(entryAllId => ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId }))
    return (await Promise.all(read)).map(entry => [entry[`${tree}_references`], entry[`${title}_text`]])
  }
  const before = await readBranches()
  expect(before.map(([references]) => references?.length)).toEqual([4, 4, 4, 4, 4])
  const all = { listEntryUuids: [] }
  await twice(each => each('PUT lists/:listAllId/entries-bulk/deprecate', { ...all, shouldDeleteAll: true }, list))
  await twice(each => each('PUT lists/:listAllId/entries-bulk/restore', { ...all, shouldRestoreAll: true }, list))
  expect(await readBranches()).toEqual(before)
  const { activities } = await ask('GET lists/:listAllId/activities', { ...list, limit: 2 } as never)
  expect(activities.map(({ bulk_rowcount }) => bulk_rowcount)).toEqual([3010, 3010])
  const orderBy = [{ elementId: field('title').id, direction: 'desc' }]
  await twice(each => each('PUT lists/:listAllId/entries/sort', { orderBy }, list))
  const byHand = { orderBy: { column: 'sortOrder', direction: 'asc' } as const, limit: 5000 }
  const sorted = await ask('POST lists/:listAllId/entries/filter', byHand, list)
  const titled = sorted.flatMap(({ displayString }) => displayString || [])
  expect(titled).toHaveLength(2990)
  expect(titled).toEqual(titled.toSorted().reverse())
})

test('copies and moves in several steps keep what entries are to each other, also when the second step fails', async () => {
  const { ask, list, entry, field, tree, waits, title, other, runtime, faults, signIn, signInSample } =
    await openKitchen()
  const notes = field('notes').uuid
  const long = (...awaited: string[]) => ({
    ...toValue(`${notes}_text`, 'x'.repeat(400_000)),
    ...toValue(`${waits}_references`, awaited),
  })
  await ask(
    'POST lists/:listAllId/entries-bulk',
    [
      entry(bread, 'Meal', long()),
      entry(jam, 'Jam', long()),
      entry(butter, 'Butter', long(jam)),
      entry(tea, 'Tea', long(butter)),
      entry(milk, 'Milk', long()),
      entry(coffee, 'Coffee', long(milk, tea)),
    ],
    list,
  )
  // It waits for the tea, which waits for a part of it.
  const meal = { ...toValue(`${tree}_references`, [jam, butter]), ...toValue(`${waits}_references`, [tea]) }
  await ask('PUT lists/:listAllId/entries/:entryAllId', meal, { ...list, entryAllId: bread })

  /** Each with those below it, those that it waits for, and how many wait for it. */
  const readNames = async (listAllId: number, [below, awaited]: readonly [string, string]) => {
    const entries = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId })
    const nameOf = (uuid: string) => entries.find(each => each.uuid === uuid)?.displayString
    return entries.map(each => [
      each.displayString,
      each[`${below}_references`]?.map(nameOf),
      each[`${awaited}_references`]?.map(nameOf).sort(),
      entries.filter(other => other[`${awaited}_references`]?.includes(each.uuid)).length,
      each[`${below}_path`]?.length,
    ])
  }
  const expected = [
    ['Butter', [], ['Jam'], 1, 17],
    ['Coffee', [], ['Milk', 'Tea'], 0, 8],
    ['Jam', [], [], 1, 17],
    ['Meal', ['Jam', 'Butter'], ['Tea'], 0, 8],
    ['Milk', [], [], 1, 8],
    ['Tea', [], ['Butter'], 2, 8],
  ]
  const count = () => runtime.database.prepare('SELECT count(*) AS entries FROM entries').get()?.entries as number

  const sender = signIn(signInSample(), { actionUuid: createUUID() })
  const copyAll = () =>
    sender('PUT lists/:listAllId/entries-bulk/copy', { listEntryUuids: [], shouldCopyAll: true }, list)
  const copying = copyAll()
  while (count() <= 8) await new Promise(resolve => setImmediate(resolve))
  faults.failNextCommit()
  expect(await copying).toHaveProperty('error')
  expect(count()).toBeGreaterThan(6)
  expect(count()).toBeLessThan(12)
  expect(await copyAll()).not.toHaveProperty('error')
  expect((await readNames(list.listAllId, [tree, waits])).sort()).toEqual(expected.flatMap(each => [each, each]))

  const there = await ask('GET lists/:listAllId/elements', { listAllId: other })
  const uuidOf = (role: string) => there.find(({ resourceRole }) => resourceRole === role)?.uuid as string
  const suggestionsMap = {
    [title]: uuidOf('title'),
    [notes]: uuidOf('notes'),
    [tree]: uuidOf('subtasks'),
    [waits]: uuidOf('dependencies'),
  }
  const move = { listEntryUuids: [], shouldMoveAll: true, targetListId: other, suggestionsMap }
  const mover = signIn(signInSample(), { actionUuid: createUUID() })
  const moveAll = () => mover('PUT lists/:listAllId/entries-bulk/move', { ...move, deprecateSourceEntries: true }, list)
  const before = count()
  const moving = moveAll()
  while (count() <= before + 4) await new Promise(resolve => setImmediate(resolve))
  faults.failNextCommit()
  expect(await moving).toHaveProperty('error')
  // Whatever has not gone yet still hangs together.
  const left = await readNames(list.listAllId, [tree, waits])
  expect(left.length).toBeGreaterThan(0)
  expect(left.length).toBeLessThan(12)
  expect(left.filter(([name, , , , length]) => (name === 'Jam' || name === 'Butter') && length !== 17)).toEqual([])
  expect(await moveAll()).not.toHaveProperty('error')
  expect(await readNames(list.listAllId, [tree, waits])).toEqual([])
  expect((await readNames(other, [uuidOf('subtasks'), uuidOf('dependencies')])).sort()).toEqual(
    expected.flatMap(each => [each, each]),
  )
})

test('what is written in a task while those below it move goes along', async () => {
  const { ask, list, entry, field, tree, title, other, runtime, signInSample } = await openKitchen()
  const text = toValue(`${field('notes').uuid}_text`, 'x'.repeat(600_000))
  const below = Array.from({ length: 8 }, (_, index) => entry(uuid(), `Part ${index}`, text))
  const children = toValue(
    `${tree}_references`,
    below.map(each => each.uuid),
  )
  await ask('POST lists/:listAllId/entries-bulk', [...below, entry(bread, 'Meal')], list)
  await ask('PUT lists/:listAllId/entries/:entryAllId', children, { ...list, entryAllId: bread })

  const act = runtime.actAs(accounts(runtime).findCaller(signInSample()) as Caller)
  const address = { listId: list.listAllId, uuid: bread }
  const comment = (message: string, parentUUID?: string) =>
    act(
      'CREATE_LIST_ENTRY_COMMENT',
      { listId: list.listAllId, listEntryUuid: bread, uuid: uuid() },
      { message, parentUUID },
    )
  const question = await comment('When?')
  const there = await ask('GET lists/:listAllId/elements', { listAllId: other })
  const suggestionsMap = Object.fromEntries(
    ['title', 'notes', 'subtasks'].map(role => [
      field(role).uuid,
      there.find(({ resourceRole }) => resourceRole === role)?.uuid as string,
    ]),
  )
  const move = { listEntryUuids: [bread], targetListId: other, deprecateSourceEntries: true, suggestionsMap }
  const moving = act('MOVE_LIST_ENTRIES_TO_LIST', { listId: list.listAllId }, move)
  const count = () => runtime.database.prepare('SELECT count(*) AS entries FROM entries').get()?.entries as number
  while (count() <= 9) await new Promise(resolve => setImmediate(resolve))
  await act('UPDATE_LIST_ENTRY', address, toValue(`${title}_text`, 'Dinner'))
  await comment('At eight', question.uuid)
  expect(count()).toBeLessThan(18)
  await moving
  const moved = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: other })
  const { activities } = await ask('GET lists/:listAllId/activities', { listAllId: other, filter: 2 })
  const [answer, asked, ...more] = activities
  expect([asked?.message, answer?.message, answer?.parentUUID, more]).toEqual(['When?', 'At eight', asked?.uuid, []])
  expect(moved.find(({ displayString }) => displayString === 'Dinner')?.comment_count).toBe(2)
  expect(moved.map(({ displayString }) => displayString).sort()).toEqual([
    'Dinner',
    ...below.map((_, index) => `Part ${index}`),
  ])
})

test('long texts that are pasted below an entry come in several steps, and lie there as short ones do', async () => {
  const { ask, list, entry, field, tree } = await openKitchen()
  const pasteBelow = async (parentEntryAllId: string, length: number, beforeAnchorUuid?: string) => {
    await ask('POST lists/:listAllId/entries', entry(parentEntryAllId, 'Parent'), list)
    const place = { ...list, parentEntryAllId, elementAllId: tree }
    const path = 'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries'
    const first = createUUID()
    await ask(path, entry(first, 'First'), place)
    await ask(path, entry(createUUID(), 'Last'), place)
    const lines = [1, 3, 3, 2, 4, 0].map((targetDepth, index) => ({
      entry: entry(createUUID(), `Line ${index}`, toValue(`${field('notes').uuid}_text`, 'x'.repeat(length))),
      targetDepth,
    }))
    const { subentries } = await ask(`${path}-bulk`, lines, {
      ...place,
      ...(beforeAnchorUuid && { beforeAnchorUuid: beforeAnchorUuid === 'first' ? first : beforeAnchorUuid }),
    })
    expect(subentries.map(({ displayString }) => displayString)).toEqual(lines.map((_, index) => `Line ${index}`))
    const entries = await ask('POST lists/:listAllId/entries/filter', {}, list)
    const below = entries.filter(each => each[`${tree}_parents`]?.[0] === parentEntryAllId)
    return below.map(each => `${each[`${tree}_path`]?.slice(9)} ${each.displayString}`).sort()
  }
  for (const anchor of [undefined, 'null', 'first']) {
    const short = await pasteBelow(createUUID(), 10, anchor)
    expect(short).toHaveLength(8)
    expect(await pasteBelow(createUUID(), 510_000, anchor)).toEqual(short)
  }
})

test('whoever waits for an entry learns that it is done, has another name, lies in the archive, or is gone', async () => {
  const { ask, list, named, entry, waits, field, stages } = await openKitchen()
  const stage = `${field('stage').uuid}_categories`
  await ask('POST lists/:listAllId/entries', entry(milk, 'Milk'), list)
  await ask('POST lists/:listAllId/entries', entry(tea, 'Tea', { [`${waits}_references`]: [milk] }), list)
  const readCopy = async () => {
    const waiting = await ask('GET lists/:listAllId/entries/:entryAllId', named(tea))
    return waiting[`${waits}_references_sort`]
  }
  const oatMilk = entry(milk, 'Oat milk', { [stage]: [stages[2]] })
  await ask('PUT lists/:listAllId/entries/:entryAllId', oatMilk, named(milk))
  expect(await readCopy()).toMatchObject([{ displayString: 'Oat milk', [stage]: [stages[2]] }])
  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, named(milk))
  expect(await readCopy()).toMatchObject([{ deprecated_at: expect.any(String) }])
  await ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', named(milk))
  expect(await readCopy()).toEqual([])
})

test('an entry that two fields name is followed on when one of them lets it go', async () => {
  const { ask, list, entry, named, title, addField } = await openKitchen()
  // Within one list no mirror keeps the titles up.
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', list)
  const { uuid: kept } = await addField('References', { childListUUID })
  const { uuid: emptied } = await addField('References', { childListUUID })
  await ask('POST lists/:listAllId/entries', entry(jam, 'Jam'), list)
  await ask('POST lists/:listAllId/entries', entry(milk, 'Milk'), list)
  const both = { ...toValue(`${kept}_references`, [jam]), ...toValue(`${emptied}_references`, [jam]) }
  await ask('PUT lists/:listAllId/entries/:entryAllId', both, named(milk))
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${emptied}_references`, []), named(milk))
  const { nextWatermark } = await ask('POST lists/:listAllId/entries/sync', {}, list)
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${title}_text`, 'Marmalade'), named(jam))
  // What a copy on a device gets.
  const { listEntries } = await ask(
    'POST lists/:listAllId/entries/sync',
    { watermark: nextWatermark ?? undefined },
    list,
  )
  const copies = listEntries.find(({ uuid }) => uuid === milk)?.[`${kept}_references_sort`]
  expect(copies).toMatchObject([{ displayString: 'Marmalade' }])
})

test('all who wait for a task show its new title, also where they are too many for the change itself', async () => {
  const { ask, list, field, runtime } = await openList()
  const title = field('title').uuid
  const dependencies = field('dependencies').uuid
  const awaited = createUUID()
  await ask('POST lists/:listAllId/entries', { uuid: awaited, ...toValue(`${title}_text`, 'Foundation') }, list)
  const waiting = Array.from({ length: 450 }, () => ({
    uuid: createUUID(),
    ...toValue(`${dependencies}_references`, [awaited]),
  }))
  await ask('POST lists/:listAllId/entries-bulk', waiting, list)
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${title}_text`, 'Cellar'), {
    ...list,
    entryAllId: awaited,
  })
  await outdatedReferences(runtime).rest()
  const entries = await ask('POST lists/:listAllId/entries/filter', { limit: 1000 }, list)
  const shown = entries.flatMap(entry => entry[`${dependencies}_references_sort`] ?? [])
  expect(countBy(shown, ({ displayString }) => displayString ?? '')).toEqual({ Cellar: 450 })
})
