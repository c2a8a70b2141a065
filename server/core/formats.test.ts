/*
 * Checks both directions of the wire format: how the query of an address becomes typed values, and
 * how answers become JSON, whole, in pieces or compressed. Expected answers are mostly passed
 * through `JSON.stringify` and back, since that is what a client would read had they been written
 * at once.
 */
import { gunzipSync } from 'node:zlib'
import { expect, onTestFinished, test, vi } from 'vitest'
import { askedFor } from '#contract/define'
import { encodeAnswer, MadeInParts, readQuery, Written, writeJson } from './formats'

const described = {
  limit: { type: 'number', default: 25 },
  beforeAnchorUuid: { type: ['string', 'null', 'absent'] },
  isOpen: { type: ['boolean', 'absent'] },
  filter: { type: ['object', 'null', 'absent'] },
  ids: { type: ['array', 'null', 'absent'] },
} as const

// The described type decides how a text is read: 12 stays a text for `beforeAnchorUuid`, which
// takes no numbers. In a list each item is read by itself, so 1 becomes a number while 12e4-ab,
// which is no JSON, stays a text. `limit` falls back to 25 wherever the address doesn't name it.
test.each([
  [
    'texts as what they stand for',
    'limit=3&isOpen=false&filter={"a":[1]}',
    { limit: 3, isOpen: false, filter: { a: [1] } },
  ],
  [
    'null where it may be',
    'beforeAnchorUuid=null&filter=null&ids=null',
    { limit: 25, beforeAnchorUuid: null, filter: null, ids: null },
  ],
  ['a text that looks like a number as a text', 'beforeAnchorUuid=12', { limit: 25, beforeAnchorUuid: '12' }],
  ['a list by its repeated key', 'ids=1&ids=12e4-ab&ids={"a":1}', { limit: 25, ids: [1, '12e4-ab', { a: 1 }] }],
  ['a list of one', 'ids=7', { limit: 25, ids: [7] }],
  ['a list as one text', 'ids=[1,2]', { limit: 25, ids: [1, 2] }],
])('an address is read: %s', (_case, given, read) => expect(readQuery(`/lists?${given}`, described)).toEqual(read))

// A text that begins like JSON but doesn't parse, such as { or [1, is refused rather than passed
// on as a text.
test.each([
  ['limit', 'many'],
  ['limit', ''],
  ['isOpen', 'perhaps'],
  ['filter', '{'],
  ['ids', '[1'],
])('%s=%s is refused', (name, text) =>
  expect(() => readQuery(`/lists?${name}=${text}`, described)).toThrow(
    expect.objectContaining({ key: 'API_VALIDATION_FAILED' }),
  ),
)

test('an address is written as the platform reads it', () => {
  // The slash is escaped so that the id stays one part of the path. Undefined and the empty list
  // are left out, and a list repeats its key. `half` is one half of a surrogate pair, on which
  // `encodeURIComponent` alone would throw; it goes out as the replacement character.
  const values = { id: 'a/b', a: 1, b: undefined, c: [], d: ['x y', 'z'], e: null, half: '\ud83d' }
  expect(askedFor('GET things/:id', [values]).address).toBe('things/a%2Fb?a=1&d=x%20y&d=z&e=null&half=%EF%BF%BD')
})

/**
 * The undefined item has to become null and the key `gone` has to vanish, as in `JSON.stringify`.
 * The umlauts make the length in bytes differ from the length in letters.
 */
const many = Array.from({ length: 1201 }, (_, id) =>
  id === 7 ? undefined : { id, name: 'Größe'.repeat(20), gone: undefined },
)
// The long texts are full of quotes, line breaks, backslashes and emoji, so a cut between the
// halves of an emoji or within an escape would show.
test.each<[string, unknown]>([
  ['a list', many],
  ['lists alone', { entries: many, others: many }],
  ['lists beside others', { total: 3, entries: many, few: [1], gone: undefined }],
  ['lists by the number of what they belong to', { perList: { 1: many, 2: [[many]], 3: [] }, user: { id: 1 } }],
  ['long texts', { entries: [{ id: 1, text: '"ö\n😀'.repeat(300_000), few: [] }], text: '\\'.repeat(600_000) }],
])('a long answer is written in pieces: %s', async (_case, answer) => {
  const written = await writeJson(answer)
  expect(written).toBeInstanceOf(ReadableStream)
  expect(await new Response(written).json()).toEqual(JSON.parse(JSON.stringify(answer)))
})

// The slices keep the undefined item, at index 7 or, in `others`, at index 2.
test.each<[string, unknown]>([
  ['a list', many.slice(0, 60)],
  [
    'lists beside others',
    { total: 3, entries: many.slice(0, 60), others: many.slice(5, 40), few: [1], gone: undefined },
  ],
  ['a list alone', { entries: many.slice(0, 26) }],
])('a page of entries reads as if it was written at once: %s', async (_case, answer) => {
  const written = await writeJson(answer)
  expect(JSON.parse(Buffer.from(written as Uint8Array).toString())).toEqual(JSON.parse(JSON.stringify(answer)))
})

test('what is made while it goes out arrives whole, or breaks off', async () => {
  const said = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => said.mockRestore())
  const read = async (answer: object) => new Response(await writeJson(answer)).json()
  // When it fails, the first list has already been handed over, so the error has to break off an
  // answer that is under way.
  async function* makeLists(fails = false) {
    yield { name: 'One', entries: new MadeInParts(many) }
    if (fails) throw new Error('The disk is gone')
    yield { name: 'Two', entries: new MadeInParts([]) }
  }
  // The parts join into one JSON string, so the quote and the line break are escaped but no quotes
  // may stand between the parts.
  const text = new MadeInParts(['"a', 'b\n'], 'text')
  // A record is made of pairs of key and value, and a value may itself be made in parts.
  const record = new MadeInParts(Object.entries({ few: { id: 1 }, many: new MadeInParts(many), none: null }), 'record')
  expect(await read({ id: 1, lists: new MadeInParts(makeLists()), text, record })).toEqual({
    id: 1,
    lists: [
      { name: 'One', entries: JSON.parse(JSON.stringify(many)) },
      { name: 'Two', entries: [] },
    ],
    text: '"ab\n',
    record: { few: { id: 1 }, many: JSON.parse(JSON.stringify(many)), none: null },
  })
  await expect(read({ lists: new MadeInParts(makeLists(true)) })).rejects.toThrow('The disk is gone')
})

test('a huge answer of another thread goes out in pieces, and whole', async () => {
  // 251 is a prime, so the pattern doesn't line up with pieces whose size is a power of two, and
  // swapped pieces would be noticed.
  const bytes = new Uint8Array(9_500_000).map((_, index) => index % 251)
  const { body } = await encodeAnswer(new Written(bytes), {})
  const pieces: Uint8Array[] = []
  for await (const piece of body as ReadableStream<Uint8Array>) pieces.push(piece)
  // With less than 2,000,000 bytes each, 9,500,000 take at least five pieces.
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThan(2_000_000)
  expect(Buffer.compare(Buffer.concat(pieces), bytes)).toBe(0)
})

// Only the answer of 5000 letters is expected compressed, and only for somebody who takes gzip:
// `q=0` means that it is not wanted. The short and the very long one go out plain even where gzip
// is taken.
test.each<[number, string | undefined, object]>([
  [100, 'gzip', { 'content-length': '107' }],
  [5000, 'br, gzip;q=0.9', { 'content-encoding': 'gzip', vary: 'Accept-Encoding' }],
  [5000, 'gzip;q=0, br', {}],
  [5000, undefined, {}],
  [300_000, 'gzip', {}],
])('%d letters for somebody who takes %s', async (length, encodings, headers) => {
  // One letter is cut off, so 100 gives 99 letters, and with the 8 characters of {"a":""} around
  // them the `content-length` is 107.
  const answer = { a: 'ab'.repeat(length / 2).slice(1) }
  const encoded = await encodeAnswer(answer, { encodings })
  const body = encoded.body as Uint8Array
  expect(encoded.headers).toEqual({ 'content-type': 'application/json', ...headers })
  // Unpacked only if the header says so, which means that header and body have to agree.
  const text = 'content-encoding' in encoded.headers ? gunzipSync(body) : Buffer.from(body)
  expect(JSON.parse(text.toString())).toEqual(answer)
})
