/** What a change of one entry does to others: subtasks, references that point back, dependencies. */
import 'temporal-polyfill/global'
import { describe, expect, test } from 'vitest'
import type { ActionObject } from '#contract/define'
import type { EntryValues } from '#contract/entries'
import { makeRandom } from '../utils/random'
import { archiveEntries, deleteEntries, restoreEntries } from './archive'
import { changeValuesOfEntries } from './bulk'
import { convertChecklistToSubentries, undoOfUpdateChecklists, updateChecklists } from './checklists'
import { createEntry, createSubentries } from './create'
import { getMinimalEntryForReferencesSort } from './references'
import { reorderEntry, undoOfReorderEntry } from './reorder'
import { aField, aList, openData, type TestData, taskFields } from './testing'
import { undosOfUpdateEntry } from './undo-update'
import { updateEntry } from './update'

const listId = 1
/**
 * `aField` derives an id from the letters of the uuid. Here the place counts instead: title is 1,
 * stage 2, sub 3, dep 4, people 5 and due 6.
 */
const elements = taskFields.map((element, index) => ({ ...element, id: index + 1 }))

test('what a colleague has written meanwhile stays, also when one takes his own words back', () => {
  const data = openData({ lists: [aList()], elements })
  // `seen` is the title that the writer had before him when he began to type. The rules compare it
  // with the new title to find what he changed, and apply that to the title held by then.
  const write = (title_text: string, seen: string) => ({
    listId,
    uuid: 'a',
    values: { title_text, seen: { title_text: seen } },
  })
  // A colleague turns "Tea" into "Green tea" while I, still seeing "Tea", write "Tea for two". My
  // change is the " for two" at the end, so both together make "Green tea for two".
  createEntry(data, { listId, uuid: 'a', values: { title_text: 'Tea' } })
  updateEntry(data, write('Green tea', 'Tea'))
  const mine = write('Tea for two', 'Tea')
  // Worked out before the update is applied, while the title that it has to lead back to is still
  // held.
  const [undo] = undosOfUpdateEntry(data, mine) as [ActionObject<'UPDATE_LIST_ENTRY'>]
  const read = () => data.all().get('a')?.title_text
  updateEntry(data, mine)
  expect(read()).toBe('Green tea for two')
  // The colleague goes on after my words. My undo may take out " for two" and nothing else, which
  // leaves "Green tea, please" and not the "Green tea" from before my change.
  updateEntry(data, write('Green tea for two, please', 'Green tea for two'))
  updateEntry(data, { ...undo.identifiers, values: undo.payload })
  expect(read()).toBe('Green tea, please')

  // Short names have hardly a letter in common to hold on to. The colleague replaces "M1" by "M12"
  // without having seen "A16", and my undo must neither bring back "M1" nor mix the two. Only the
  // end is checked, not the title in between.
  updateEntry(data, write('M1', 'Green tea, please'))
  const renaming = write('A16', 'M1')
  const [back] = undosOfUpdateEntry(data, renaming) as [ActionObject<'UPDATE_LIST_ENTRY'>]
  updateEntry(data, renaming)
  updateEntry(data, write('M12', 'M1'))
  updateEntry(data, { ...back.identifiers, values: back.payload })
  expect(read()).toBe('M12')

  // 750,000 characters, written three times by somebody who saw an empty title each time. Nothing
  // is pieced together from the three: the last text stands whole.
  const long = 'long '.repeat(150_000)
  for (const word of ['One', 'Two', 'Three']) updateEntry(data, write(`${word} ${long}`, ''))
  expect(read()).toBe(`Three ${long}`)
})

test('an undo leaves a date alone that a colleague has moved since, with all of its parts', () => {
  const data = openData({ lists: [aList()], elements })
  const planned = { due_date: '2031-03-03', due_endDate: '2031-03-05' }
  const moved = { due_date: '2031-03-10', due_endDate: '2031-03-12' }
  const uuids = ['a', 'b']
  for (const uuid of uuids) createEntry(data, { listId, uuid, values: planned })
  // Both entries get the same move, and each undo is taken before its own update. What differs is
  // only what happens to b afterwards.
  const undos = uuids.map(uuid => {
    const [undo] = undosOfUpdateEntry(data, { listId, uuid, values: moved }) as [ActionObject<'UPDATE_LIST_ENTRY'>]
    updateEntry(data, { listId, uuid, values: moved })
    return undo
  })
  // Only the end of b moves, from the 12th to the 20th. Its start is still the one that the undo
  // knows, and yet it has to stay: going back alone, it would make a span from the 3rd to the 20th
  // that nobody chose.
  updateEntry(data, { listId, uuid: 'b', values: { due_endDate: '2031-03-20' } })
  // Each redo is worked out before its undo runs, as the undos were before their updates. For b
  // the undo changes nothing, so the redo must not change anything either.
  const redos = undos.map(({ identifiers, payload }) => {
    const [redo] = undosOfUpdateEntry(data, { ...identifiers, values: payload }) as [ActionObject<'UPDATE_LIST_ENTRY'>]
    updateEntry(data, { ...identifiers, values: payload })
    return redo
  })
  const read = () => uuids.map(uuid => [data.all().get(uuid)?.due_date, data.all().get(uuid)?.due_endDate])
  expect(read()).toEqual([
    ['2031-03-03', '2031-03-05'],
    ['2031-03-10', '2031-03-20'],
  ])
  // a moves forward again to the 10th and 12th. b keeps the colleague's 20th through undo and
  // redo.
  for (const { identifiers, payload } of redos) updateEntry(data, { ...identifiers, values: payload })
  expect(read()).toEqual([
    ['2031-03-10', '2031-03-12'],
    ['2031-03-10', '2031-03-20'],
  ])
})

test.each([
  ['both are heard', true, [2, 3]],
  ['the later one is, where there is room for one', false, [3]],
])('of two who assign people at once %s', (_, multiple, expected) => {
  const who = aField('Persons', 'who', { elementData: { multiple } })
  const fields = [aField('Textfield', 'title', { isPrimary: true }), who]
  // Without this the data would know person 1 only.
  const people = [1, 2, 3].map(id => ({ id, displayname: `${id}`, initials: `${id}` }))
  const data = openData({ lists: [aList()], elements: fields, people })
  createEntry(data, { listId, uuid: 'a', values: { who_persons: [1] } })
  // Both writers saw person 1. With room for several, the first adds 2, which makes [1, 2]; the
  // second puts 3 in the place of 1, so that 1 goes, 3 comes and 2 stays: [2, 3]. With room for
  // one, 2 and then 3 take the place of 1, and 3 remains.
  const assign = (...who_persons: number[]) => ({ who_persons, seen: { who_persons: [1] } })
  for (const values of [multiple ? assign(1, 2) : assign(2), assign(3)])
    updateEntry(data, { listId, uuid: 'a', values })
  expect(data.all().get('a')?.who_persons).toEqual(expected)
})

// In the first row the second writer has dropped 2 and added 4. Applied to the [1, 2, 3] held by
// then, this gives [1, 3, 4]. The third row is the exception to such merging: where both replace
// the only label, the result is [3] and not [2, 3], even though the field has room for both.
test.each<[string, boolean, number[], number[], number[], number[]]>([
  ['each adds and removes some, all of it counts', true, [1, 2], [1, 2, 3], [1, 4], [1, 3, 4]],
  ['both fill an empty field, both are heard', true, [], [1], [2], [1, 2]],
  ['both put another one in the place of the only one, the later choice stays', true, [1], [2], [3], [3]],
  ['there is room for one, the later choice stays', false, [], [1], [2], [2]],
])('when two change labels at once and %s', (_, multiple, start, theirs, ours, expected) => {
  const labels = aField('Categories', 'labels', { elementData: { multiple, predefinedCategories: [] } })
  const fields = [aField('Textfield', 'title', { isPrimary: true }), labels]
  const data = openData({ lists: [aList()], elements: fields })
  createEntry(data, { listId, uuid: 'a', values: { labels_categories: start } })
  // `seen` is the start for both, so the second write is measured against what its writer knew and
  // not against what the first has left.
  for (const labels_categories of [theirs, ours])
    updateEntry(data, { listId, uuid: 'a', values: { labels_categories, seen: { labels_categories: start } } })
  expect(data.all().get('a')?.labels_categories).toEqual(expected)
})

test.each([
  ['beside the one from before', true, [2, 3], [3, 1]],
  ['alone, where there is room for one', false, [3], [3]],
])('whom a colleague has assigned stays when a card goes back to its column, %s', (_, multiple, theirs, expected) => {
  // The id has to be the `elementIdX` of the move below, which names its field by id and not by
  // uuid.
  const who = aField('Persons', 'who', { id: 2, elementData: { multiple } })
  const people = [1, 2, 3].map(id => ({ id, displayname: `${id}`, initials: `${id}` }))
  const data = openData({
    lists: [aList()],
    elements: [aField('Textfield', 'title', { isPrimary: true }), who],
    people,
  })
  createEntry(data, { listId, uuid: 'a', values: { who_persons: [1] } })
  // The card goes from the column of person 1 to that of person 2, so the move itself assigns 2 in
  // the place of 1.
  const move = { listId, uuid: 'a', beforeAnchorUuid: null, elementIdX: 2, valuesX: [2] }
  const undo = undoOfReorderEntry(data, move)
  reorderEntry(data, move)
  // Written without `seen`, so it counts as it stands. Then the undo takes back its own part: from
  // [2, 3] it removes 2 and adds 1 at the end, which gives [3, 1]. Where there is room for one, 3
  // has already replaced what the move had set, and 1 does not come back.
  updateEntry(data, { listId, uuid: 'a', values: { who_persons: theirs } })
  reorderEntry(data, { ...undo.identifiers, ...undo.payload })
  expect(data.all().get('a')?.who_persons).toEqual(expected)
})

// Additions of the second writer come after those of the first, even if he put them in front: [c,
// a] on top of [a, b] gives [a, b, c]. In the last row one removes b while the other turns the
// order round; both count, which leaves [c, a]. Tags are joined link by link.
test.each<[string, EntryValues, EntryValues, EntryValues, EntryValues]>([
  [
    'entries are linked',
    { dep_references: ['a'], dep_tags: {} },
    { dep_references: ['a', 'b'], dep_tags: { b: { type: 'ss' } } },
    { dep_references: ['a', 'c'], dep_tags: { c: { lag: '2 days' } } },
    { dep_references: ['a', 'b', 'c'], dep_tags: { b: { type: 'ss' }, c: { lag: '2 days' } } },
  ],
  [
    'a task gets subtasks',
    { sub_references: ['a'] },
    { sub_references: ['a', 'b'] },
    { sub_references: ['c', 'a'] },
    { sub_references: ['a', 'b', 'c'] },
  ],
  [
    'links are put in another order and removed',
    { dep_references: ['a', 'b', 'c'] },
    { dep_references: ['a', 'c'] },
    { dep_references: ['c', 'b', 'a'] },
    { dep_references: ['c', 'a'] },
  ],
])('of two who work on one entry at once neither loses what he did when %s', (_case, start, theirs, ours, expected) => {
  const data = openData({ lists: [aList()], elements })
  for (const uuid of ['a', 'b', 'c']) createEntry(data, { listId, uuid, values: {} })
  createEntry(data, { listId, uuid: 'shared', values: start })
  // The second update still names the start as seen, although the first has changed the entry by
  // then.
  for (const values of [theirs, ours]) updateEntry(data, { listId, uuid: 'shared', values: { ...values, seen: start } })
  expect(data.all().get('shared')).toMatchObject(expected)
})

describe('in a list of tasks', () => {
  /** a(b(c) d) */
  function open(settings: Record<string, unknown> = {}): TestData {
    const data = openData({ lists: [aList({ settings })], elements })
    createEntry(data, { listId, uuid: 'a', values: { stage_categories: [1] } })
    // Depths count from a. The order matters, too: c with depth 2 comes right after b and so lands
    // below it, while d goes back up to a.
    const depths = { b: 1, c: 2, d: 1 }
    const subentryWrappers = Object.entries(depths).map(([uuid, targetDepth]) => ({
      entry: { uuid, stage_categories: [1] },
      targetDepth,
    }))
    createSubentries(data, { listId, uuid: 'a', listElementUuid: 'sub', subentryWrappers })
    return data
  }
  // One digit for each of a, b, c and d: 1 is to do, 2 doing, 3 done. So "1331" means that b and
  // its child c are done while a and d are open.
  const stagesOf = (data: TestData) =>
    ['a', 'b', 'c', 'd'].map(uuid => data.all().get(uuid)?.stage_categories?.[0]).join('')
  // With `keepsSubtasks` the change stays with this one entry. Without it, opening c would open b
  // and a as well.
  const setStage = (uuid: string, stage: number, keepsSubtasks?: boolean) => ({
    listId,
    uuid,
    values: { stage_categories: [stage], keepsSubtasks },
  })

  // One change can need several commands to be taken back, some for a single entry and some for
  // many at once. They run in the order in which they were handed out.
  function takeBack(data: TestData, undos: ReturnType<typeof undosOfUpdateEntry>): void {
    for (const { action, identifiers, payload } of undos) {
      if (action === 'UPDATE_LIST_ENTRY') updateEntry(data, { ...identifiers, values: payload } as never)
      else changeValuesOfEntries(data, { ...identifiers, ...payload } as never)
    }
  }

  test('a subtask stays where a colleague has put it since, when the task that was ticked by mistake is opened', () => {
    const data = open()
    // The stages go from 1111 to 3333, and then to 3323 when the colleague takes up c. The undo
    // brings a, b and d back to 1 but leaves c at 2, because that is no longer the value that
    // ticking a had given it.
    const undos = undosOfUpdateEntry(data, setStage('a', 3))
    updateEntry(data, setStage('a', 3))
    updateEntry(data, setStage('c', 2, true))
    takeBack(data, undos)
    expect(stagesOf(data)).toBe('1121')
  })

  test.each<[string, Record<string, unknown>, [string, number, boolean?][], string]>([
    ['a task takes its subtasks along', {}, [['a', 3]], '3333'],
    [
      'a subtask that is opened opens those above it',
      {},
      [
        ['a', 3],
        ['c', 1],
      ],
      '1113',
    ],
    ['one in work is not finished with another', {}, [['b', 3]], '1331'],
    [
      'a finished task with an open subtask is opened by mistake',
      {},
      [
        ['a', 3],
        ['c', 2, true],
        ['a', 1],
      ],
      '1323',
    ],
    [
      'subtasks in different stages are ticked',
      {},
      [
        ['c', 2],
        ['a', 3],
      ],
      '3333',
    ],
    ['each is ticked for itself where the list says so', { autoCheckSubentries: false }, [['a', 3]], '3111'],
  ])('%s, and an undo brings all of them back', (_case, settings, changes, expected) => {
    const data = open(settings)
    for (const change of changes) {
      // Not always 1111: where c was in work before a is ticked, the undo has to lead back to
      // 1121, so each subtask needs its own former stage.
      const before = stagesOf(data)
      const undos = undosOfUpdateEntry(data, setStage(...change))
      updateEntry(data, setStage(...change))
      // The undo is tried on a copy, so that the next change of the row builds on this one and not
      // on a state that was taken back.
      const copy = data.copy()
      takeBack(copy, undos)
      expect(stagesOf(copy)).toBe(before)
    }
    expect(stagesOf(data)).toBe(expected)
    // Parents show the progress of their children by these.
    expect(data.all().get('a')?.sub_references_sort).toMatchObject(
      ['b', 'd'].map(uuid => ({ stage_categories: data.all().get(uuid)?.stage_categories })),
    )
  })

  test('a checklist becomes subtasks, the same ones wherever it is worked out', () => {
    const data = open()
    // The last group ends just below its highest value. The ids expected for the items count on
    // from it: the first gets all f, and the second starts again at zero without growing longer.
    const uuid = 'ffffffff-ffff-4fff-bfff-fffffffffffe'
    const items = [
      { text: 'Book', checked: true },
      { text: 'Pack', checked: false },
    ]
    const change = [{ uuid, name: 'Trip', items }]
    // c had no checklist, so the undo writes an empty list. As its base it carries what the change
    // wrote.
    const undo = undoOfUpdateChecklists(data, { listId, uuid: 'c', change })
    updateChecklists(data, { listId, uuid: 'c', change })
    expect(undo.payload).toEqual({ checklists: [], base: { values: change, undoes: 'step' } })
    // The checklist is gone afterwards, and the item that was ticked arrives as a subtask in the
    // done stage.
    const entry = convertChecklistToSubentries(data, { listId, uuid: 'c', checklistUuid: uuid, listElementUuid: 'sub' })
    expect(entry).toMatchObject({
      checklists: [],
      sub_references: ['00000000-000c-4fff-bfff-ffffffffffff', '00000000-000c-4fff-bfff-000000000000'],
      sub_references_sort: [{ displayString: 'Book', stage_categories: [3] }, { displayString: 'Pack' }],
    })
    // As a duplicate has it.
    updateChecklists(data, { listId, uuid: 'd', change })
    // The same checklist with the same uuid, now on another entry. Entries are held by uuid, so if
    // both conversions gave equal ids, the second "Book" would replace the first and only one
    // would be counted.
    convertChecklistToSubentries(data, { listId, uuid: 'd', checklistUuid: uuid, listElementUuid: 'sub' })
    expect([...data.all().values()].filter(({ displayString }) => displayString === 'Book')).toHaveLength(2)
  })

  // Each case is a function with data of its own, so that the error comes up inside `expect`.
  // Loops among subtasks and loops among dependencies have the same key.
  test.each<[string, () => unknown]>([
    ['its own child', () => updateEntry(open(), { listId, uuid: 'a', values: { sub_references: ['a'] } })],
    ["its grandchild's child", () => updateEntry(open(), { listId, uuid: 'c', values: { sub_references: ['a'] } })],
    ['its own predecessor', () => updateEntry(open(), { listId, uuid: 'a', values: { dep_references: ['a'] } })],
    [
      "its predecessor's predecessor",
      () => {
        // a refers to b and b to c, which is still a chain. The third link, from c to a, closes
        // the circle.
        const data = open()
        updateEntry(data, { listId, uuid: 'a', values: { dep_references: ['b'] } })
        updateEntry(data, { listId, uuid: 'b', values: { dep_references: ['c'] } })
        updateEntry(data, { listId, uuid: 'c', values: { dep_references: ['a'] } })
      },
    ],
  ])('nobody becomes %s', (_case, change) =>
    expect(change).toThrow(expect.objectContaining({ key: 'DEPENDENCIES_CYCLE' })),
  )
})

/** Orders refer to clients, clients back to orders, and orders to each other. */
const mirrored = (uuid: string, own: number, other: number, mirrorElementUUID: string) =>
  aField('References', uuid, { listId: own, elementData: { childList: { id: other }, mirrorElementUUID } })
/**
 * The second pair joins list 1 with itself, so both of its fields sit on the same entries. The
 * fields, the random steps and the checks are all made from these pairs.
 */
const pairs = [
  { listId: 1, field: 'client', otherListId: 2, mirror: 'orders' },
  { listId: 1, field: 'follows', otherListId: 1, mirror: 'leads' },
] as const

test.each([1, 2, 3])('references point back after whatever happens, seed %i', seed => {
  // All choices and all new uuids are drawn from this one source, and the seed in the test's name
  // tells which run has failed.
  const random = makeRandom(seed)
  const data = openData({
    lists: [aList(), aList({ id: 2 })],
    elements: [
      ...[1, 2].map(listId => aField('Textfield', `title${listId}`, { listId, isPrimary: true })),
      aField('Subentries', 'sub'),
      ...pairs.flatMap(({ listId, field, otherListId, mirror }) => [
        mirrored(field, listId, otherListId, mirror),
        mirrored(mirror, otherListId, listId, field),
      ]),
    ],
  })
  const uuidsOf = (listId: number) => [...data.all(listId).keys()]
  for (let count = 0; count < 300; count++) {
    const listId = random.pick([1, 2])
    // Takes each entry with a chance of three in ten, so it may well return none. While the lists
    // are still empty, only the two steps that create entries have an effect.
    const some = (of = listId) => uuidsOf(of).filter(() => random.next() < 0.3)
    // Changes one entry at most, and none if the draw came out empty.
    const update = (listId: number, values: object) =>
      some(listId)
        .slice(0, 1)
        .map(uuid => updateEntry(data, { listId, uuid, values }))
    const { listId: own, field, otherListId, mirror } = random.pick(pairs)
    // Functions, so that only the step that is picked draws its entries and runs.
    const steps = [
      () =>
        createEntry(data, {
          listId: 1,
          uuid: random.uuid(),
          values: { client_references: some(2), follows_references: some(1) },
        }),
      () => createEntry(data, { listId: 2, uuid: random.uuid(), values: { title2_text: 'New' } }),
      () => update(listId, { [`title${listId}_text`]: `Title ${count}` }),
      () => update(own, { [`${field}_references`]: some(otherListId) }),
      () => update(otherListId, { [`${mirror}_references`]: some(own) }),
      () =>
        archiveEntries(data, {
          listId,
          listEntryUuids: some().slice(0, 2),
          removeEntriesFromReferences: random.next() < 0.3,
        }),
      () => restoreEntries(data, { listId, listEntryUuids: some() }),
      () => deleteEntries(data, { listId, listEntryUuids: some().slice(0, 1) }),
    ]
    random.pick(steps)()

    // Every pair is checked after every step, not just the one that was touched, because archiving
    // or deleting an entry can reach the fields of both.
    for (const { listId, field, otherListId, mirror } of pairs) {
      const there = [...data.all(listId).values()].flatMap(entry =>
        (entry[`${field}_references`] ?? []).map(uuid => `${entry.uuid} ${uuid}`),
      )
      // Written the other way round than above, so that both sides name the same link alike: if
      // order o has client k, then `there` holds "o k", and so does `back`, from k's list of
      // orders.
      const back = [...data.all(otherListId).values()].flatMap(entry =>
        (entry[`${mirror}_references`] ?? []).map(uuid => `${uuid} ${entry.uuid}`),
      )
      // Sorted, because each side keeps an order of its own. As these are lists and not sets, a
      // link that one side holds twice fails, too.
      expect(there.sort()).toEqual(back.sort())
      for (const entry of data.all(listId).values()) {
        // The copies have to follow the order of the references and show the entries as they are
        // now, so a new title must have reached those that refer to it. A uuid without an entry
        // yields nothing here and may have no copy either.
        const others = (entry[`${field}_references`] ?? []).flatMap(uuid => data.all(otherListId).get(uuid) ?? [])
        expect(entry[`${field}_references_sort`] ?? []).toEqual(others.map(getMinimalEntryForReferencesSort))
      }
    }
  }
})
