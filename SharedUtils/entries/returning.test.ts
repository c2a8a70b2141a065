/*
 * Moves entries from list 1 to list 2 and back, and checks that what list 2 could not hold is
 * there again. The move archives its source entries, and on the way back values are taken from
 * those archived originals, unless others were chosen in between or the original is hidden from
 * whoever moves. The later tests follow dependencies in the same way, and find the copies by title
 * or position.
 */
import { expect, test } from 'vitest'
import type { EntryValues } from '#contract/entries'
import { moveEntriesToList } from './copy'
import { aField, aList, anEntry, openData, taskFields } from './testing'
import { updateEntry } from './update'

/**
 * Ids are the list's number times ten plus the position: Print is 10 and Photo 11 in list 1, but
 * Print is 20 in list 2. The same name thus needs another id after a move.
 */
const labels = (listId: number, uuid: string, names: readonly string[]) =>
  aField('Categories', uuid, {
    listId,
    elementData: { predefinedCategories: names.map((name, index) => ({ id: listId * 10 + index, name })) as never },
  })

// List 2 has no Photo, so 11 arrives as no label. While none is chosen there, that still equals
// the translation of 11, and the original's 11 returns. A chosen 20 differs from it and comes back
// as 10. When sees gives false, the original is passed over, and its label and budget stay away.
test.each<[string, EntryValues, boolean, EntryValues]>([
  ['as it was', {}, true, { kind_categories: [11], budget_number: 800 }],
  ['with what was changed there', { name_text: 'Bags' }, true, { title_text: 'Bags', kind_categories: [11] }],
  ['with the labels that were chosen there', { sort_categories: [20] }, true, { kind_categories: [10] }],
  ['without what is hidden from whoever moves it', {}, false, { kind_categories: [], budget_number: null }],
])('an entry that is moved and comes back is there %s', (_case, changed, sees, expected) => {
  const data = openData({
    lists: [aList(), aList({ id: 2 })],
    elements: [
      ...taskFields,
      labels(1, 'kind', ['Print', 'Photo']),
      aField('Number', 'budget'),
      aField('Textfield', 'name', { listId: 2, isPrimary: true }),
      labels(2, 'sort', ['Print']),
    ],
    entries: [anEntry('label', { title_text: 'Label', kind_categories: [11], budget_number: 800 })],
  })
  const there = { title: 'name', kind: 'sort' }
  const move = { deprecateSourceEntries: true, sees: () => sees }
  const [away] = moveEntriesToList(data, {
    ...move,
    listId: 1,
    targetListId: 2,
    listEntryUuids: ['label'],
    suggestionsMap: there,
  })
  const uuid = away?.uuid as string
  updateEntry(data, { listId: 2, uuid, values: changed })
  const [back] = moveEntriesToList(data, {
    ...move,
    listId: 2,
    targetListId: 1,
    listEntryUuids: [uuid],
    suggestionsMap: { name: 'title', sort: 'kind' },
  })
  expect(back).toMatchObject({ title_text: 'Label', ...expected })
})

test('a field for one label or person gets the last, and whoever brings the entry back has them all again', () => {
  const single = { elementData: { multiple: false } }
  const kind = labels(1, 'kind', ['Print', 'Photo'])
  const sort = labels(2, 'sort', ['Print', 'Photo'])
  const data = openData({
    lists: [aList(), aList({ id: 2 })],
    elements: [
      kind,
      aField('Persons', 'who'),
      { ...sort, elementData: { ...sort.elementData, multiple: false } },
      aField('Persons', 'owner', { listId: 2, ...single }),
    ],
    entries: [anEntry('label', { kind_categories: [10, 11], who_persons: [1, 2] })],
  })
  const move = (listId: number, targetListId: number, uuid = '') =>
    moveEntriesToList(data, { listId, targetListId, listEntryUuids: [uuid], deprecateSourceEntries: true })[0]
  const away = move(1, 2, 'label')
  // Of [10, 11] the last becomes 21, and of the persons 2 is left. On the way back the original's
  // values, reduced in the same way, still equal these, so both return in full.
  expect(away).toMatchObject({ sort_categories: [21], owner_persons: [2] })
  expect(move(2, 1, away?.uuid)).toMatchObject({ kind_categories: [10, 11], who_persons: [1, 2] })
})

const openAwaited = ({ knows = true }) => {
  // Here print waits for two entries, of which paper stays in list 1 in the tests below.
  const data = openData({
    lists: [aList(), aList({ id: 2 })],
    elements: [
      aField('Textfield', 'title', { isPrimary: true }),
      aField('Dependencies', 'waits'),
      aField('Textfield', 'name', { listId: 2, isPrimary: true }),
      ...(knows ? [aField('Dependencies', 'after', { listId: 2 })] : []),
    ],
    entries: [
      anEntry('logo', { title_text: 'logo' }),
      anEntry('paper', { title_text: 'paper' }),
      anEntry('print', { title_text: 'print', waits_references: ['logo', 'paper'] }),
    ],
  })
  const move = (listId: number, targetListId: number, listEntryUuids: string[]) =>
    moveEntriesToList(data, { listId, targetListId, listEntryUuids, deprecateSourceEntries: true })
  return { data, move }
}

interface Journey {
  /** Those of one step are moved together. */
  moved: string[][]
  /** Whether the list between has a field for dependencies, and what each waits for there. */
  knows?: boolean
  there?: Record<string, string[]>
}
// When both went in one step and list 2 has the field, its word on the pair holds: logo stays
// removed, while paper, unknown there, returns. In the last row, giving logo back to print would
// make the two wait for each other.
test.each<[string, Journey, Record<string, string[]>]>([
  ['both went to a list without dependencies', { moved: [['logo', 'print']] }, { print: ['logo', 'paper'] }],
  ['what is awaited went alone', { moved: [['logo']], knows: true }, { print: ['logo', 'paper'] }],
  ['what waits went alone', { moved: [['print']], knows: true }, { print: ['logo', 'paper'] }],
  [
    'the list between took that away',
    { moved: [['logo', 'print']], knows: true, there: { print: [] } },
    { print: ['paper'] },
  ],
  [
    'it was turned round in the list between',
    { moved: [['logo'], ['print']], knows: true, there: { print: [], logo: ['print'] } },
    { print: ['paper'], logo: ['print'] },
  ],
])('who waits for whom is there again when %s', (_case, { moved, knows, there = {} }, expected) => {
  const { data, move } = openAwaited({ knows })
  const away = moved.flatMap((uuids, step) => {
    // Steps lie a day apart, because copies with the same created_at count as having gone along
    // together.
    data.now = `2031-03-0${step + 1}T12:00:00.000Z`
    return move(1, 2, uuids)
  })
  const uuidOf = (title: string) => away.find(({ name_text }) => name_text === title)?.uuid as string
  for (const [title, awaited] of Object.entries(there))
    updateEntry(data, { listId: 2, uuid: uuidOf(title), values: { after_references: awaited.map(uuidOf) } })
  move(
    2,
    1,
    away.map(({ uuid }) => uuid),
  )

  // Archived originals get no title in the map, so a reference that still led to one would be
  // missing from the result.
  const live = [...data.all().values()].filter(({ deprecated_at }) => !deprecated_at)
  const titles = new Map(live.map(({ uuid, title_text }) => [uuid, title_text]))
  const awaited = live.map(({ title_text, waits_references }) => [
    title_text,
    waits_references?.flatMap(uuid => titles.get(uuid) ?? []) ?? [],
  ])
  expect(Object.fromEntries(awaited)).toEqual({ logo: [], paper: [], ...expected })
})

test.each([
  ['what is awaited goes first', ['logo', 'print']],
  ['what waits goes first', ['print', 'logo']],
])('who waits for whom is known in each list when they move one after the other: %s', (_case, order) => {
  const { data, move } = openAwaited({})
  let uuids = order
  let step = 0
  for (const [listId, targetListId, field] of [
    [1, 2, 'after'],
    [2, 1, 'waits'],
    [1, 2, 'after'],
  ] as const) {
    uuids = uuids.map(uuid => {
      // A second of its own for each move keeps the two from counting as moved together. Starting
      // at 10 keeps two digits through the six moves, 10 to 15.
      data.now = `2031-03-03T12:00:${10 + step++}.000Z`
      return move(listId, targetListId, [uuid])[0]?.uuid as string
    })
    const [logo, print] = ['logo', 'print'].map(name => uuids[order.indexOf(name)] as string)
    const awaited = data.all(targetListId).get(print as string)?.[`${field}_references`]
    // References to archived entries may remain and are passed over, as is paper. A uuid that the
    // target list does not hold passes the filter, and the comparison then fails.
    expect(awaited?.filter(uuid => !data.all(targetListId).get(uuid)?.deprecated_at && uuid !== 'paper')).toEqual([
      logo,
    ])
  }
})
