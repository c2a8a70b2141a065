/*
 * Checks where entries of a list end up when they are created, moved, taken back or renumbered by
 * their values. Most tests open a few entries named by letters, run one operation, and compare
 * either the number written or the letters joined in their manual order. An undo is made before
 * the move that it takes back, because it reads where the entry stands at that moment.
 */
import 'temporal-polyfill/global'
import { describe, expect, test } from 'vitest'
import type { PayloadOf } from '#contract/define'
import { type ListEntry, sortOrderOf } from '#contract/entries'
import { makeRandom } from '../utils/random'
import { archiveEntries, deleteEntries } from './archive'
import { createEntries, createEntry, createSubentry } from './create'
import { moveInTree, withPlaceOfAnchor } from './move-in-tree'
import { compareOrder, reorderEntry, undoOfReorderEntry } from './reorder'
import { saveSortOrder } from './save-sort-order'
import { anEntry, openData, type TestData, taskFields } from './testing'

const listId = 1
/**
 * Ids follow the position in the task fields, and the tests below count on it: 1 is the title, 2
 * the stage, 5 the people.
 */
const elements = taskFields.map((element, index) => ({ ...element, id: index + 1 }))
/** Entries named by letters, at these numbers. */
function openAt(orders: Readonly<Record<string, number | string>>): TestData {
  const data = openData({ elements })
  for (const [uuid, sortOrder] of Object.entries(orders))
    createEntry(data, { listId, uuid, values: { sortOrder, title_text: uuid } })
  return data
}
const readOrder = (data: TestData) => [...data.all().values()].filter(entry => !entry.deprecated_at).sort(compareOrder)
const namesOf = (entries: readonly ListEntry[]) => entries.map(({ uuid }) => uuid).join('')

test.each<[string, Record<string, number>, 'highest' | 'lowest' | undefined, number]>([
  ['in an empty list', {}, 'highest', 1],
  ['at the top', { a: 3, b: 5, c: 0 }, undefined, 2.999999],
  ['at the end', { a: 3, b: 5, c: 0 }, 'highest', 5.000001],
  ['where there is no room for small steps', { a: 1.7e12 }, 'highest', 1.7e12 + 3 * 2 ** -12],
])('a new entry stands %s', (_case, orders, defaultSortOrderForNewEntries, expected) => {
  const data = openAt(orders)
  data.user = { id: 1, settings: { defaultSortOrderForNewEntries } }
  const { sortOrder } = createEntry(data, { listId, uuid: 'new', values: {} })
  expect(sortOrder).toBeCloseTo(expected, 9)
  expect(Object.values(orders)).not.toContain(sortOrder)
})

test('several at once stand in their order behind all others', () => {
  const data = openAt({ a: 7.5 })
  const created = createEntries(data, { listId, entries: ['b', 'c', 'd'].map(uuid => ({ uuid, sortOrder: 1 })) })
  // All three ask for 1, yet the first gets 7.5 + 1 and the others follow 1e-6 apart, in the order
  // of the request.
  expect(created.map(sortOrderOf)).toEqual([8.5, 8.5 + 1e-6, 8.5 + 2e-6])
})

test('steps that are written down one after the other stand in that order where there is no tree, too', () => {
  const data = openAt({ p: 3, q: 4 })
  for (const uuid of ['a', 'b']) createSubentry(data, { listId, uuid: 'p', listElementUuid: 'sub', subentry: { uuid } })
  expect(namesOf(readOrder(data))).toBe('pqab')
})

describe('a move', () => {
  test.each<[string, string, PayloadOf<'REORDER_LIST_ENTRY'>, number, string]>([
    ['to the top', 'd', {}, 0.999999, 'dabc'],
    ['to the end', 'a', { shouldBeLastInGroup: true }, 4.000001, 'bcda'],
    ['between two', 'd', { beforeAnchorUuid: 'a' }, 1.5, 'adbc'],
    ['behind the last', 'a', { beforeAnchorUuid: 'd' }, 4.000001, 'bcda'],
    ['to where it is', 'b', { beforeAnchorUuid: 'a' }, 2, 'abcd'],
  ])('%s writes one number, and can be taken back', (_case, uuid, payload, sortOrder, order) => {
    // The string '2' has to count as a number: d behind a gets (1 + 2) / 2 = 1.5. An entry is no
    // neighbour of itself, so b behind a gets (1 + 3) / 2 = 2 again.
    const data = openAt({ a: 1, b: '2', c: 3, d: 4 })
    const undo = undoOfReorderEntry(data, { listId, uuid, ...payload })
    // The count starts anew here, so the entries written by openAt are not in the 1 expected
    // below.
    data.countWrites()
    expect(reorderEntry(data, { listId, uuid, ...payload }).sortOrder).toBeCloseTo(sortOrder, 9)
    expect(data.countWrites()).toBe(1)
    expect(namesOf(readOrder(data))).toBe(order)
    reorderEntry(data, { ...undo.identifiers, ...undo.payload })
    expect(namesOf(readOrder(data))).toBe('abcd')
  })

  test('takes no notice of archived entries, but can go back behind one', () => {
    const data = openAt({ a: 1, b: 2, c: 3, d: 4 })
    archiveEntries(data, { listId, listEntryUuids: ['b'] })
    // Only a and c are neighbours here, which gives 2, the very number that the archived b holds.
    // As an anchor b is still found, and d then goes between it and c: (2 + 3) / 2.
    expect(reorderEntry(data, { listId, uuid: 'd', beforeAnchorUuid: 'a' }).sortOrder).toBe(2)
    expect(reorderEntry(data, { listId, uuid: 'd', beforeAnchorUuid: 'b' }).sortOrder).toBe(2.5)
  })

  test('behind one that somebody has deleted meanwhile goes where that one stood, and keeps its new column', () => {
    const data = openAt({ a: 1, c: 3, d: 4 })
    // There is no entry b, so only anchorSortOrder tells where it stood: 2 and c at 3 give 2.5.
    // Without that number the place is lost, and a keeps its 1 while its column is still written.
    const move = { listId, uuid: 'd', beforeAnchorUuid: 'b', elementIdX: 2, valuesX: [3] }
    expect(reorderEntry(data, { ...move, anchorSortOrder: 2 })).toMatchObject({ sortOrder: 2.5, stage_categories: [3] })
    expect(reorderEntry(data, { ...move, uuid: 'a' })).toMatchObject({ sortOrder: 1, stage_categories: [3] })
  })

  // An archived c2 still gives the position, so new follows c1; behind a deleted one it comes
  // first below p. Depth 2 would make new a child of c3, but with c3 archived it goes below p
  // instead.
  test.each<[string, 'archived' | 'deleted', string, number, string[]]>([
    ['behind a child', 'archived', 'c2', 1, ['c1', 'new', 'c3']],
    ['behind a child', 'deleted', 'c2', 1, ['new', 'c1', 'c3']],
    ['below a child', 'archived', 'c3', 2, ['c1', 'c2', 'new']],
  ])(
    'in a tree %s that was %s meanwhile stays below the same parent',
    (_case, became, anchor, targetDepth, expected) => {
      const data = openAt({ p: 1, new: 2 })
      for (const subentry of ['c1', 'c2', 'c3'])
        createSubentry(data, { listId, uuid: 'p', listElementUuid: 'sub', subentry: { uuid: subentry } })
      const place = { elementAllId: 'sub', beforeAnchorAllId: anchor, targetDepth }
      const move = withPlaceOfAnchor(data, listId, place)
      archiveEntries(data, { listId, listEntryUuids: [anchor] })
      if (became === 'deleted') deleteEntries(data, { listId, listEntryUuids: [anchor] })
      moveInTree(data, { listId, uuid: 'new', ...move })
      expect(data.all().get('p')?.sub_references).toEqual(expected)
    },
  )

  test('among entries of other lists is taken back to the very same place', () => {
    const data = openAt({ a: 1, b: 2.25, c: 3 })
    // The undo of a move that gives a sortOrder carries the former number itself. Going back
    // behind a would work out (1 + 3) / 2 = 2, not 2.25.
    const undo = undoOfReorderEntry(data, { listId, uuid: 'b', sortOrder: 7 })
    reorderEntry(data, { listId, uuid: 'b', sortOrder: 7 })
    expect(reorderEntry(data, { ...undo.identifiers, ...undo.payload }).sortOrder).toBe(2.25)
  })

  test('to another column of a board changes that value, and its undo both', () => {
    const data = openAt({ a: 1, b: 2 })
    const move = { listId, uuid: 'b', elementIdX: 2, valuesX: [2], elementIdY: 5, valuesY: [1] }
    const undo = undoOfReorderEntry(data, move)
    expect(reorderEntry(data, move)).toMatchObject({
      stage_categories: [2],
      stage_categories_sort: [{ name: 'Doing' }],
      people_persons: [1],
    })
    expect(reorderEntry(data, { ...undo.identifiers, ...undo.payload })).toMatchObject({
      stage_categories: [],
      people_persons: [],
    })
    expect(() => reorderEntry(data, { ...move, elementIdX: 1 })).toThrow('Field type not supported')
  })
})

test('an order holds however often entries are moved to the same place', () => {
  const random = makeRandom(1)
  const names = Array.from({ length: 300 }, (_, index) => String.fromCharCode(0x4e00 + index))
  const data = openAt(Object.fromEntries(names.map((name, index) => [name, 1 + index * 1e-6])))
  const [first, second] = names as [string, string]
  let expected = names
  // Near 1 doubles lie about 2.2e-16 apart, so about 32 halvings use up a gap of 1e-6, and 100
  // moves go behind each of the two anchors.
  for (let count = 0; count < 200; count++) {
    const uuid = random.pick(names.slice(2))
    const anchor = count % 2 ? first : second
    data.countWrites()
    reorderEntry(data, { listId, uuid, beforeAnchorUuid: anchor })
    moveInTree(data, { listId, uuid, elementAllId: 'sub', beforeAnchorAllId: anchor, targetDepth: 0 })
    const others = expected.filter(name => name !== uuid)
    // The index is looked up after the entry is taken out, since one that stood between first and
    // second moves second up by one.
    expected = others.toSpliced(others.indexOf(anchor) + 1, 0, uuid)
    expect(namesOf(readOrder(data))).toBe(expected.join(''))
  }
  const inTree = [...data.all().values()].sort((entry, other) =>
    (entry.sub_path ?? '') < (other.sub_path ?? '') ? -1 : 1,
  )
  expect(namesOf(inTree)).toBe(expected.join(''))
})

test('an order by values becomes the one that people go on with', () => {
  const data = openAt({ b: 1, d: 2, a: 3, c: 4 })
  archiveEntries(data, { listId, listEntryUuids: ['b'] })
  saveSortOrder(data, { listId, orderBy: [{ elementId: 1, direction: 'asc' }] })
  // By title the archived b comes between a and c, which leaves 2 out of what is read here.
  expect(readOrder(data).map(({ uuid, sortOrder }) => [uuid, sortOrder])).toEqual([
    ['a', 1],
    ['c', 3],
    ['d', 4],
  ])
})

test('what is equal keeps the order in which it stands on the screen, although the request names the uuid last', () => {
  const titled = (uuid: string, index: number) => anEntry(uuid, { id: index + 1, title_text: uuid === 'd' ? 'A' : 'B' })
  const data = openData({ elements, entries: ['f', 'b', 'd', 'a'].map(titled) })
  const orderBy = [
    { elementId: 1, direction: 'asc' },
    { column: 'uuid', direction: 'asc' },
  ] as const
  saveSortOrder(data, { listId, orderBy })
  // Only d is titled A. The other three keep the order f, b, a in which they were given; by uuid
  // it would be dabf.
  expect(namesOf(readOrder(data))).toBe('dfba')
})
