/*
 * Pins how two versions of a text that grew from the same beginning are brought together.
 * `joinTexts` gives undefined where the changes collide, while `keepBothTexts` has to settle on
 * some text in every case. The tables take the common beginning first, then their version, then
 * ours; the undo cases put the text to go back to in the last place. A run over generated texts
 * adds what single examples cannot show: that no word gets lost or doubled.
 */
import { expect, test } from 'vitest'
import { makeRandom } from '../utils/random'
import { joinTexts, keepBothTexts } from './join-texts'

// Additions at the same place are no collision: theirs goes first, as in "Coffee Cake". Undefined
// is expected where a mix would be something nobody wrote: 1.5 changed to 2.5 and to 1.6 must not
// become 2.6. The three emoji differ only in their second UTF-16 unit, so a comparison by units
// would cut them in half.
test.each([
  ['one at each end', 'Two days', 'Only two days', 'Two days before', 'Only two days before'],
  [
    'in other words',
    'Ask Inkwell for the price',
    'Ask Fold for the price',
    'Ask Inkwell for the date',
    'Ask Fold for the date',
  ],
  ['both at the end', 'Agenda.', 'Agenda. Coffee', 'Agenda. Cake', 'Agenda. Coffee Cake'],
  ['both below it', '<p>One</p>', '<p>One</p><p>Two</p>', '<p>Nil</p><p>One</p>', '<p>Nil</p><p>One</p><p>Two</p>'],
  ['before another word that begins alike', 'Ask Folke', 'Ask Fold Folke', 'Ask Folke now', 'Ask Fold Folke now'],
  [
    'a paragraph before one that the other changes',
    '<p>Tea</p>',
    '<p>Two</p><p>Tea</p>',
    '<p>Teas</p>',
    '<p>Two</p><p>Teas</p>',
  ],
  ['into an empty text', '', 'Tea', 'Milk', 'Tea / Milk'],
  ['a sentence each', '', 'Ask the archive.', 'Too long.', 'Ask the archive. / Too long.'],
  [
    'at two places of a sentence without spaces',
    '明天联系供应商',
    '今天联系供应商',
    '明天联系供应方',
    '今天联系供应方',
  ],
  ['before a paragraph that the other replaces by words', '<p>Tea</p>', 'Milk<p>Tea</p>', 'Cake', 'Milk Cake'],
  ['behind a word that the other changes', 'Logo', 'Logo new', 'Logos', 'Logos new'],
  ['several lines, and one between them', 'a\nb\nc', 'a 1\nb\nc 2', 'a\nb 3\nc', 'a 1\nb 3\nc 2'],
  [
    'into the lines of which the other makes a list',
    '<p>One</p><p>Two</p><p>Three</p>',
    '<ul><li><p>One</p></li><li><p>Two</p></li></ul><p>Three</p>',
    '<p>One more</p><p>Two</p><p>Three more</p>',
    '<ul><li><p>One more</p></li><li><p>Two</p></li></ul><p>Three more</p>',
  ],
  [
    'points that no editor of ours has written before',
    '<ol><li>One</li><li>Two <b>or</b> so</li></ol>',
    '<ol><li><p>One more</p></li><li><p>Two <b>or</b> so</p></li></ol>',
    '<ol><li><p>One</p></li><li><p>Two <b>or</b> so, too</p></li></ol>',
    '<ol><li><p>One more</p></li><li><p>Two <b>or</b> so, too</p></li></ol>',
  ],
  ['letters of one word', 'M1 is late', 'A16 is late', 'M12 is late', undefined],
  ['digits of one number', 'At 1.5', 'At 2.5', 'At 1.6', undefined],
  ['halves of one emoji', 'Fine 👍', 'Fine 👎', 'Fine 👌', undefined],
  ['the same word', 'Ask Inkwell', 'Ask Fold', 'Ask nobody', undefined],
  ['words that stand side by side', '0160 111', '0171 111', '0160 112', undefined],
  ['inside what the other took away', 'One two three', 'One', 'One two and three', undefined],
])('two people write %s', (_where, began, theirs, ours, joined) => {
  expect(joinTexts(began, theirs, ours)).toBe(joined)
})

// Several of these rows collide in the test above. Plain text mostly sets the rivals apart by " /
// ", whereas the paragraph gets "Fold Folke" with just a blank. A change wins over a removal, and
// joining again must not repeat what theirs already contains.
test.each([
  [
    'the same word',
    '<p>Ask Inkwell now</p>',
    '<p>Ask Fold now</p>',
    '<p>Ask Folke now</p>',
    '<p>Ask Fold Folke now</p>',
  ],
  ['the first words', '', '<p>Tea</p>', '<p>Milk</p>', '<p>Tea</p><p>Milk</p>'],
  ['the same', 'Ask', 'Ask Fold', 'Ask Fold', 'Ask Fold'],
  ['a word that the other took away', 'Ask Fold now', 'Ask now', 'Ask Folke now', 'Ask Folke now'],
  ['the letters that one word got', 'Order M1', 'Order A16', 'Order M12', 'Order A16 / M12'],
  [
    'what was joined before',
    'Teaser page',
    'Landing page / Teaser of May',
    'Teaser of May',
    'Landing page / Teaser of May',
  ],
  ['a number that begins alike', 'Order 10 now', 'Order 150 now', 'Order 15 now', 'Order 150 / 15 now'],
  ['words that stand side by side', 'Teaser page', 'Landing page', 'Teaser of May', 'Landing page / Teaser of May'],
  [
    'a word that stands in another line, too',
    'a\nb\nor c\nd',
    'a 1\nb\nor c\nd 2',
    'a\nb or\nor c\nd',
    'a 1\nb or\nor c\nd 2',
  ],
  ['a line of its own', 'Draft it', 'Ask Inkwell first', 'Wait for May', 'Ask Inkwell first / Wait for May'],
])('where nobody can be asked, both keep %s', (_what, began, theirs, ours, kept) => {
  expect(keepBothTexts(began, theirs, ours)).toBe(kept)
})

test('of several lines that two people change or add anywhere, each word stands there once', () => {
  for (let seed = 1; seed <= 300; seed++) {
    const { below } = makeRandom(seed)
    // Odd seeds write paragraphs, even ones lines with a break at the end, so both forms go
    // through the same edits.
    const write = (lines: readonly string[]) => lines.map(line => (seed % 2 ? `<p>${line}</p>` : `${line}\n`)).join('')
    const began = Array.from({ length: 3 + below(8) }, (_, index) => (below(4) ? `w${index} goes on` : ''))
    // Only the first word, such as `w3`, identifies a line. An empty line yields an empty string,
    // which `|| []` turns into nothing for `flatMap` to add.
    const words = began.flatMap(line => line.split(' ')[0] || [])
    const [theirs, ours] = ['their', 'our'].map(name => {
      // A copy, since both people must start from the same untouched lines.
      const lines = [...began]
      // Counts down to 0 inclusive, so each person makes at least one edit, and the count gives
      // each new word a name of its own.
      for (let count = below(3); count >= 0; count--) {
        const at = below(lines.length)
        const word = name + count
        words.push(word)
        // Either lengthens a line or puts in a new one. Nothing is ever removed, which is why
        // every word can be demanded back later; the trim spares an empty line a leading blank.
        if (below(2)) lines[at] = `${lines[at]} ${word}`.trim()
        else lines.splice(at, 0, word)
      }
      return write(lines)
    }) as [string, string]
    const kept = keepBothTexts(write(began), theirs, ours)
    // With the `g` flag `match` returns whole matches, `their0` and not the group `their`. The
    // filler "goes on" is left out, as it repeats from line to line.
    const found = kept.match(/\b(w|their|our)\d+/g) ?? []
    // Sorting leaves the order open but not the number: a lost word fails as surely as a doubled
    // one. The message names the seed, with which a failure can be run alone.
    expect([...found].sort(), `seed ${seed}`).toEqual(words.sort())
  }
})

test('a text of one word is one value: the later stays', () => {
  // Compare "Order M1" above, where a word around the value leads to "Order A16 / M12".
  expect(keepBothTexts('M1', 'A16', 'M12')).toBe('M12')
})

// First the text as we left it, then what it has become, then the one before our change. Our own
// words go and theirs stay: from "Fair / Offer" the undo takes "Offer", and "Task A" does not come
// back beside "Fair". Where they corrected our very words, 0171 555 to 0171 556, their correction
// stands. Only the last row brings the former text back next to theirs, because there we had
// emptied everything.
test.each([
  ['one word', 'A16', 'M12', 'M1', 'M12'],
  ['a line between those that go back', 'a 1\nb\nc 1', 'a 1\nb 2\nc 1', 'a\nb\nc', 'a\nb 2\nc'],
  ['the number that they corrected', '0171 555', '0171 556', '0160 777', '0171 556'],
  ['the number to which they added something', '0171 555', '+49 0171 555', '0160 777', '+49 0171 555'],
  ['a sentence, and takes its own out', 'Tea. Milk.', 'Tea. Milk. Cake.', 'Tea.', 'Tea. Cake.'],
  ['the other title that was written at once', 'Offer', 'Fair / Offer', 'Task A', 'Fair'],
  ['the title that stands behind its own', 'Title 17', 'Title 17 / Title 19', 'Task A', 'Title 19'],
  ['the other words for an empty title', 'Milk', 'Tea / Milk', '', 'Tea'],
  ['the other name in a sentence', 'Ask Fold now', 'Ask Folke / Fold now', 'Ask Inkwell now', 'Ask Folke now'],
  ['more than one has replaced', 'Teaser of May', 'Landing page / Teaser of May', 'Teaser page', 'Landing page'],
  ['what they wrote where all had been emptied', '', 'Cake', 'Tea and milk', 'Cake / Tea and milk'],
])('an undo leaves %s', (_what, began, theirs, former, left) => {
  expect(keepBothTexts(began, theirs, former, { isUndo: true })).toBe(left)
})
