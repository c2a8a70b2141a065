/*
 * Writes the result of `snippetsOf` as one line, with removed and added pieces in brackets, and
 * compares it with what a person would expect. Tables fix single cases and the lengths at which
 * shortening starts. The later tests build long or random texts, to reach the limits and the
 * fallback from letters to words to whole texts.
 */
import { expect, test } from 'vitest'
import { makeRandom } from '#shared/utils/random'
import { snippetsOf } from './snippets'

/** "a[-b][+c]" */
const written = (before: string, after: string, isShort?: boolean) =>
  snippetsOf(before, after, isShort)
    .map(({ text, added, removed }) => (added ? `[+${text}]` : removed ? `[-${text}]` : text))
    .join('')

// In "mouse" and "sofas" the shared "o" and "s" are no longer than the changes beside them, so
// they count as changed too. The two thumbs share half of their UTF-16 code; comparing by code
// points keeps them whole.
test.each([
  ['equal texts are one piece', 'same', 'same', 'same'],
  ['two empty texts are none', '', '', ''],
  ['a word that came', 'a dog', 'a big dog', 'a [+big ]dog'],
  ['letters shared by chance don’t tear words apart', 'mouse', 'sofas', '[-mouse][+sofas]'],
  ['a word that came stands between two others, not across them', 'The came', 'The cat came', 'The [+cat ]came'],
  ['half an emoji is none', 'ok 👍🏽', 'ok 👎🏽', 'ok [-👍][+👎]🏽'],
])('%s', (_case, before, after, expected) => expect(written(before, after)).toBe(expected))

const letters = (count: number, letter = 'x') => letter.repeat(count)
// Both sides of each limit, 50 for what stays and 100 for what changed, with three letters of
// tolerance. A cut piece keeps half its limit at either end.
test.each([
  ['53 that stay', letters(53), letters(53), letters(53)],
  ['54 that stay', letters(54), letters(54), `${letters(25)} [...] ${letters(25)}`],
  ['103 that went', letters(103), '', `[-${letters(103)}]`],
  ['104 that went', letters(104), '', `[-${letters(50)} [...] ${letters(50)}]`],
])('shortened: %s', (_case, before, after, expected) => expect(written(before, after, true)).toBe(expected))

test('shortened, a long list of changes breaks off after 1000 letters; whole, it is complete', () => {
  const lines = Array.from({ length: 60 }, (_, line) => `${letters(40, 'abcdefgh'[line % 8])} `)
  // Adds 60 times 31 letters, more than the 1000 single changes that are searched, so words are
  // compared instead of letters.
  const after = lines.map((line, index) => `${line}${letters(30, 'ABCDEFGH'[index % 8])} `).join('')
  const [short, whole] = [true, false].map(isShort => snippetsOf(lines.join(''), after, isShort)) as [
    ReturnType<typeof snippetsOf>,
    ReturnType<typeof snippetsOf>,
  ]
  expect(short.at(-1)).toEqual({ text: ' [...]', added: false, removed: false })
  // Pieces of 41 and 31 letters take turns: the 28th lifts the sum from 977 to 1008, and the next
  // one finds the limit passed.
  expect(short.slice(0, -1).reduce((sum, { text }) => sum + text.length, 0)).toBeLessThan(1100)
  expect(whole.length).toBe(120)
})

test('whatever two texts say, both can be read off the pieces', () => {
  const random = makeRandom(7)
  // So few different letters make chance matches frequent, and the emoji takes two code units.
  const someText = () =>
    Array.from({ length: random.below(40) }, () => random.pick(['a', 'b', 'c', ' ', '👍'])).join('')
  for (let round = 0; round < 2000; round++) {
    const before = someText()
    const after = someText()
    const snippets = snippetsOf(before, after)
    const without = (kind: 'added' | 'removed') => snippets.map(snippet => (snippet[kind] ? '' : snippet.text)).join('')
    expect([without('added'), without('removed')]).toEqual([before, after])
  }
})

// Neither letters nor words find a way within 1000 changes, so each text becomes a single piece.
test('two long texts that have nothing in common are still told apart at once', () => {
  const [before, after] = ['abc ', 'xyz '].map(word => word.repeat(10_000)) as [string, string]
  expect(written(before, after)).toBe(`[-${before}][+${after}]`)
})
