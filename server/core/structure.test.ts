import { encode } from '@msgpack/msgpack'
import { expect, test } from 'vitest'
import { isPackedSafely, isWrittenSafely, maxDepth } from './structure'

const nested = (depth: number): unknown => (depth ? [nested(depth - 1)] : 0)
const written = (value: unknown) => Buffer.from(JSON.stringify(value))

const sound = {
  everyKind: [
    null,
    true,
    1,
    -1,
    200,
    70_000,
    2 ** 40,
    -200,
    -70_000,
    1.5,
    'a',
    'b'.repeat(40),
    'c'.repeat(300),
    'd'.repeat(70_000),
  ],
  bytes: [new Uint8Array(1), new Uint8Array(300), new Uint8Array(70_000), new Date(1), new Date(1e12), new Date(1e14)],
  lists: [
    [],
    Array(20).fill(1),
    Array(70_000).fill(1),
    {},
    Object.fromEntries(Array.from({ length: 20 }, (_, key) => [key, { key }])),
  ],
  texts: ['[[[[', '"', '\\', '\\"[', '{'.repeat(1000)],
}

test('whatever people send is let through, to its last byte', () => {
  const packed = encode(sound)
  expect(isPackedSafely(packed)).toBe(true)
  expect(isPackedSafely(packed.subarray(0, -1))).toBe(false)
  expect(isPackedSafely(Buffer.concat([packed, Buffer.from([0])]))).toBe(false)
  expect(isWrittenSafely(written(sound))).toBe(true)
  for (const isSafe of [
    (value: unknown) => isPackedSafely(encode(value)),
    (value: unknown) => isWrittenSafely(written(value)),
  ])
    expect([maxDepth, maxDepth + 1].map(depth => isSafe(nested(depth)))).toEqual([true, false])
})

test.each([
  ['lists of 65,535 in each other', [0xdc, 0xff, 0xff], 100_000],
  ['lists that hold what follows, in each other', [0xdd, 0, 0, 0, 1], 100_000],
  ['maps of four billion', [0xdf, 0xff, 0xff, 0xff, 0xff], 1],
  ['a text of four billion', [0xdb, 0xff, 0xff, 0xff, 0xff], 1],
])('%s are refused at once', (_case, bytes, count) => {
  const body = Buffer.concat(Array(count).fill(Buffer.from(bytes)))
  expect(isPackedSafely(body)).toBe(false)
})

test('millions of empty objects are refused before they are made', () => {
  expect(isWrittenSafely(Buffer.from(`[${'{},'.repeat(3_000_000)}{}]`))).toBe(false)
})

const name = (number: number) => `name ${number}`
const objects = (count: number, each: (object: number, place: number) => string) =>
  Array.from({ length: count }, (_, object) =>
    Object.fromEntries(Array.from({ length: 100 }, (_, place) => [each(object, place), 1])),
  )
test.each<[string, unknown, boolean]>([
  [
    '200,000 entries by their names',
    Object.fromEntries(Array.from({ length: 200_000 }, (_, at) => [name(at), 1])),
    true,
  ],
  ['3,000 objects with the same names', objects(3000, (_, place) => name(place)), true],
  ['3,000 objects with names of their own', objects(3000, (object, place) => name(100 * object + place)), false],
])('%s: %#', (_case, value, isSafe) => {
  expect([isWrittenSafely(written(value)), isPackedSafely(encode(value))]).toEqual([isSafe, isSafe])
})
