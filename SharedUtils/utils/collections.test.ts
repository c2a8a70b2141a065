/*
 * Covers sorting, moving, comparing, replacing and measuring with small inputs whose results can
 * be worked out by hand. Besides the values, some checks compare identity, because callers may
 * rely on which parts are shared with the input, left untouched or changed in place.
 */
import { expect, test } from 'vitest'
import {
  asyncReplaceValuesThatMatchRecursively,
  compareAscending,
  diffArrayWithObjects,
  localeAwareOrderBy,
  moveObjectInArrayInFrontOfAnchor,
  replaceValuesThatMatchRecursively,
  sizeOfObjectInBytes,
} from './collections'

test('every value has its place between the others, whatever its kind', () => {
  // Each value meets each other one in both directions, and itself. NaN is the delicate one: it
  // does not equal itself and its difference is NaN, which is neither above nor below zero and so
  // has to come out as 0.
  const inOrder = [3, null, undefined, Number.NaN]
  for (const [place, value] of inOrder.entries())
    for (const [otherPlace, other] of inOrder.entries())
      expect(compareAscending(value, other)).toBe(Math.sign(place - otherPlace))
  expect([
    compareAscending('zebra', undefined),
    compareAscending(undefined, 'zebra'),
    compareAscending(null, ''),
  ]).toEqual([-1, 1, 1])
  // Values of different kinds are compared as numbers, so an object with `epochMilliseconds` can
  // be ordered against a Date.
  expect([
    compareAscending(new Date(2), new Date(1)),
    compareAscending(false, true),
    compareAscending({ epochMilliseconds: 1 }, new Date(2)),
  ]).toEqual([1, -1, -1])
})

const people = [
  { name: 'Zoe', age: 30 },
  { name: 'Ämil', age: 30 },
  { name: 'Bo', age: null },
  { name: 'Al', age: 40 },
]
// Downwards turns the whole comparison round, so the missing age comes first there and last when
// ascending. The two who are 30 are then told apart by name, or stay in the order given if there
// is no second criterion.
test.each<[string, Parameters<typeof localeAwareOrderBy<(typeof people)[number]>>, string]>([
  ['by one field', [people, 'name'], 'Al Ämil Bo Zoe'],
  ['by the letters of a language', [people, 'name', 'asc', 'sv'], 'Al Bo Zoe Ämil'],
  ['downwards, ties by the next one', [people, [person => person.age, 'name'], ['desc', 'asc']], 'Bo Al Ämil Zoe'],
  ['ties keep their order', [people, 'age'], 'Zoe Ämil Al Bo'],
  ['by a comparison of its own', [people, 'name', (a: string, b: string) => a.length - b.length], 'Bo Al Zoe Ämil'],
  ['records by key', [{ b: people[0] as never, a: people[3] as never }, 'name'], 'Al Zoe'],
  ['nothing', [null, 'name'], ''],
])('sorts %s', (_case, given, names) => {
  expect(
    localeAwareOrderBy(...given)
      .map(person => person.name)
      .join(' '),
  ).toBe(names)
})

test.each([
  ['behind its anchor', 1, 3, [2, 3, 1, 4]],
  ['first without an anchor', 3, -1, [3, 1, 2, 4]],
  ['nowhere when it is missing', 9, 1, [1, 2, 3, 4]],
])('an element moves %s', (_case, id, anchor, expected) => {
  // Made anew for each row, because the move changes the list itself.
  const array = [1, 2, 3, 4].map(id => ({ id }))
  moveObjectInArrayInFrontOfAnchor(array, id, anchor)
  expect(array.map(element => element.id)).toEqual(expected)
})

test('tells what came, what went and what moved', () => {
  const a = { uuid: 'a' }
  const b = { uuid: 'b' }
  const c = { uuid: 'c' }
  const nameless = { uuid: '' }
  // Only b is in both lists, so only b can move, from 1 to 0. The element with an empty identifier
  // is not reported as added, and the nulls are passed over.
  expect(diffArrayWithObjects([b, nameless, null, c], [a, b, null], 'uuid')).toEqual({
    addedArrayElements: [c],
    removedArrayElements: [a],
    changedPositionMap: { b: { fromIndex: 1, toIndex: 0 } },
  })
})

test('replaces matches at any depth and shares the rest', async () => {
  const file = new Blob(['text'])
  const input = { kept: { deep: [1] }, files: [{ file }, { file }], cover: file }
  const isBlob = (value: unknown) => value instanceof Blob
  const expected = { kept: { deep: [1] }, files: [{ file: 4 }, { file: 4 }], cover: 4 }

  const replaced = replaceValuesThatMatchRecursively({ input, condition: isBlob, replace: (blob: Blob) => blob.size })
  expect(replaced).toEqual(expected)
  // Only containers on the way to a match are copied; `kept` has none inside and must be the very
  // same object.
  expect(replaced.kept).toBe(input.kept)
  expect(input.files[0]?.file).toBe(file)
  expect(
    await asyncReplaceValuesThatMatchRecursively({
      input,
      condition: isBlob,
      replace: async (blob: Blob) => blob.size,
    }),
  ).toEqual(expected)

  // A match at the top has an empty path, with no container to put a new value into, so the input
  // comes back unreplaced.
  expect(replaceValuesThatMatchRecursively({ input: file, condition: isBlob, replace: () => 0 })).toBe(file)
  expect(replaceValuesThatMatchRecursively({ input, condition: () => false, replace: () => 0 })).toBe(input)
})

test('measures what is stored, also where records hold each other', () => {
  const entry: Record<string, unknown> = { ab: 'cd', n: 1, ok: true, none: null }
  // The leading 2 is the list's index "0", which counts as a name of one character. Then come the
  // four fields, names included; null itself adds nothing.
  expect(sizeOfObjectInBytes([entry])).toBe(2 + (4 + 4) + (2 + 8) + (4 + 4) + 8)
  entry.self = entry
  entry.twin = new Map([['k', [entry]]])
  // The 34 bytes of the fields above, then "self", "twin", "k" and the index "0". Both ways back
  // to the entry add nothing, since it is still being measured.
  expect(sizeOfObjectInBytes(entry)).toBe(34 + 8 + 8 + 2 + 2)
})
