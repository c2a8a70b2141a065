/*
 * Checks what a partly loaded cell can say about the places of its entries. The examples draw a
 * cell as a row of sort orders with dots for gaps, so that a shifted stretch shows at once. The
 * last test keeps a full list beside the sparse one, makes the same random changes to both and
 * compares them after every step.
 */
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { anEntry } from '#shared/entries/testing'
import { compileOrder } from '#shared/sorting/entry-order'
import { makeRandom } from '#shared/utils/random'
import {
  noEntries,
  type SparseEntries,
  withEntry,
  withLoaded,
  without,
  withTotal,
  withUncounted,
} from './sparse-entries'

/**
 * Ascending by the one number that the entries are made with, so that the drawings read from small
 * to large.
 */
const order = compileOrder([{ column: 'sortOrder', direction: 'asc' }], { listElements: [] })
const at = (sortOrder: number) => anEntry(`entry ${sortOrder}`, { sortOrder })
/** A dot for each that is not loaded. */
const draw = (held: SparseEntries) =>
  Array.from({ length: held.total }, (_, index) => held.at(index)?.sortOrder ?? '.').join(' ')
/** Ten entries, 10 to 100, of which the first three and the two before the last are loaded. */
const held = withLoaded(
  withLoaded(noEntries(10), { start: 0, entries: [at(10), at(20), at(30)] }, 10),
  { start: 7, entries: [at(80), at(90)] },
  10,
)

// 50 falls before 80, but the places ahead of 80 are not loaded: the total grows to 11 and the
// stretch moves from 7 to 8. 95 comes behind 90, which is at place 8 of 10, so that the last place
// is unknown and another dot is added.
test.each([
  ['before the first', 5, '5 10 20 30 . . . . 80 90 .'],
  ['among loaded ones', 85, '10 20 30 . . . . 80 85 90 .'],
  ['between two stretches', 50, '10 20 30 . . . . . 80 90 .'],
  ['behind the last loaded one', 95, '10 20 30 . . . . 80 90 . .'],
])('a new entry %s', (_case, sortOrder, expected) => {
  expect(draw(withEntry(held, at(sortOrder), { order, isNew: true }) as SparseEntries)).toBe(expected)
})

test('one that nobody counted stands in its place, and behind all where that would move others that are still to be loaded', () => {
  const whole = withLoaded(noEntries(2), { start: 0, entries: [at(10), at(30)] }, 2)
  // In the first cell one stretch covers the total, so 20 finds its place. In the second, 3 of 10
  // are loaded from the start, and 20 goes to index 10, behind the unknown last one.
  expect([whole, held].map(each => draw(withUncounted(each, [at(20)], order)))).toEqual([
    '10 20 30',
    '10 20 30 . . . . 80 90 . 20',
  ])
})

test('an entry that may have been there is only taken where its place shows that it was not', () => {
  // 50 may be one of the four between 30 and 80 that were counted but not loaded. 25 would lie
  // between 20 and 30, which are neighbours, so it must be new.
  expect(withEntry(held, at(50), { order, isNew: false })).toBeUndefined()
  expect(withEntry(held, at(25), { order, isNew: false })?.total).toBe(11)
})

test('another count leaves places in doubt, unless only the end that nobody has seen grows or shrinks', () => {
  const prefix = withLoaded(noEntries(10), { start: 0, entries: [at(10), at(20)] }, 10)
  // Two are loaded from the start. A total of 8 changes the unseen end alone, while 1 would cut
  // off a loaded entry. The other cell has a second stretch, whose start may have moved.
  expect([withTotal(prefix, 8).isSound, withTotal(held, 8).isSound, withTotal(prefix, 1).isSound]).toEqual([
    true,
    false,
    false,
  ])
})

test('whatever comes, goes and is loaded, every known place is the true one', () => {
  // Differs in each run; the message of a failure names it, so that the same steps can be
  // repeated.
  const seed = Date.now()
  const { below, pick } = makeRandom(seed)
  let all: ListEntry[] = Array.from({ length: 60 }, (_, index) => at(index * 10))
  let known = noEntries(all.length)
  for (let step = 0; step < 400; step++) {
    // 0 loads a stretch, 1 removes a loaded entry, 2 adds one. With nothing loaded, 1 adds as
    // well.
    const kind = below(3)
    if (kind === 0) {
      const start = below(all.length)
      known = withLoaded(known, { start, entries: all.slice(start, start + 1 + below(12)) }, all.length)
    } else if (kind === 1 && known.stretches.length) {
      const { uuid } = pick(pick(known.stretches).entries)
      all = all.filter(entry => entry.uuid !== uuid)
      known = without(known, uuid)
    } else {
      // The fraction grows from 0.001 to 0.4 and differs in each step, so that no two entries tie
      // and each has one true place.
      const entry = at(below(600) + (step + 1) / 1000)
      all = order.sort([...all, entry])
      known = withEntry(known, entry, { order, isNew: true }) as SparseEntries
    }
    // A place that is not loaded counts as right: it claims nothing. The comparison of totals
    // covers the gaps.
    const wrong = all.filter(({ uuid }, index) => (known.at(index)?.uuid ?? uuid) !== uuid)
    expect([known.total, wrong], `seed ${seed}, step ${step}`).toEqual([all.length, []])
  }
})
