/*
 * Holds the text helpers to fixed pairs of given and expected text. Cases that differ only in
 * their data stand in tables, where each row runs as a test of its own. One test instead sends all
 * 65,536 UTF-16 code units through a helper and compares totals, so that a change to its letters
 * shows even where no row names them.
 */
import { expect, test, vi } from 'vitest'
import { parseMentionUsernames } from '../formats/usernames'
import { replaceDiacriticsWithAsciiCharacters } from './ascii'
import { escapeHtml, escapeHtmlAndTemplateMarkup, escapeRegExpReplacement, unescapeHtml } from './escape'
import { foldName } from './fold-name'
import { normalizeStringForLink } from './link'
import { splitCellsForMarkdownRow } from './markdown-table'
import { getListEntryNameForList, validateFullname } from './names'
import { shorten } from './shorten'

// Escaping leaves "&amp;" as it is, so a text can pass through twice without harm. Unescaping goes
// one level deep: "&amp;lt;" ends as "&lt;", not as "<".
test.each([
  [escapeHtml, 'a < b &amp; c', 'a &lt; b &amp; c'],
  [escapeHtml, '&quot;x&quot; &#x2F; y;', '"x" / y;'],
  [escapeHtml, undefined, ''],
  [unescapeHtml, '&amp;lt; &LT; &#59;', '&lt; &LT; ;'],
  [escapeHtmlAndTemplateMarkup, '{{ 1 < 2 }}', '[[ 1 &lt; 2 ]]'],
  [normalizeStringForLink, '  Ünïcode  List 2024 ', 'ünïcode-list-2024'],
  [normalizeStringForLink, '待办 𝓪', ''],
  [normalizeStringForLink, 'a'.repeat(200), 'a'.repeat(128)],
  [replaceDiacriticsWithAsciiCharacters, 'Straße Łódź ǅ ĳ ª 中', 'Strase Lodz Dz ĳ ª 中'],
])('%o turns %j into %j', (change, given, expected) => {
  expect(change(given as string)).toBe(expected)
})

test('what is no text counts as empty and is told', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(escapeHtml(5 as never)).toBe('')
  expect(warn).toHaveBeenCalledOnce()
})

test('a text stands for itself in a replacement', () => {
  // In a replacement "$&" means the match and "$$" one dollar sign; unescaped, this would give
  // "price $ 5".
  expect('price'.replace(/price/, escapeRegExpReplacement('$& $$ 5'))).toBe('$& $$ 5')
})

test('870 letters fold into 84 plain ones, as stored user names expect', () => {
  const all = Array.from({ length: 0x10000 }, (_, code) => String.fromCharCode(code))
  const changed = all.filter(letter => replaceDiacriticsWithAsciiCharacters(letter) !== letter)
  const plain = all.filter(letter => /[a-z]/i.test(letter) && letter < '\u0080')
  // 52 of the 870 are the plain letters themselves, which leaves 818 that change. The 84 results
  // contain those 52 again and 32 that are no single plain letter, such as the "Dz" above.
  expect(changed.length + plain.length).toBe(870)
  expect(new Set([...plain, ...changed.map(replaceDiacriticsWithAsciiCharacters)]).size).toBe(84)
})

// A count adds empty cells or drops surplus ones. One backslash keeps a bar inside its cell; two
// escape each other, so the bar behind them ends the cell.
test.each([
  ['| a | b \\| c |', 3, ['a', 'b | c', '']],
  ['a | b | c', 2, ['a', 'b']],
  ['| a \\\\| b |', undefined, ['a \\\\', 'b']],
  ['|', undefined, []],
  ['|  | x | ', undefined, ['', 'x']],
])('the row %j has the cells', (row, count, cells) => {
  expect(splitCellsForMarkdownRow(row, count)).toEqual(cells)
})

// The limit includes the sign: four characters of "too long" stay. In the third row a cut at four
// would split the emoji, so its first half goes too and only four characters remain.
test.each([
  ['fits', 4, 'fits'],
  ['too long', 5, 'too …'],
  ['abc😀def', 5, 'abc…'],
  [null, 5, ''],
])('%j in %i characters is %j', (text, length, expected) => {
  expect(shorten(text, length)).toBe(expected)
})

test('a message mentions each person once, and nobody by an email address', () => {
  expect(parseMentionUsernames('@mara-k, see @Jonas_2.\n@mara-k mail@example.org')).toEqual(['mara-k', 'Jonas_2'])
  expect(parseMentionUsernames('よろしく@shota-m。＠emilyさん')).toEqual(['shota-m', 'emily'])
})

test.each([
  ['中村　陽菜', '中村 陽菜'],
  ['ｳﾄﾞﾝ ﾏﾙﾔ', 'ウドン マルヤ'],
  [' Anna  Berg', 'anna berg'],
])('%j and %j are one name', (written, other) => expect(foldName(written)).toBe(foldName(other)))

test.each([
  ['Anna Maria', null],
  ["Dr. O'Neil-Smith (@home)", null],
  ['', 'ERRORS.FULLNAME_EMPTY.DESCRIPTION'],
  ['Anna [admin]', 'ERRORS.FULLNAME_CONTAINS_SPECIAL_CHARS.DESCRIPTION'],
  ['John.Smith', 'ERRORS.FULLNAME_CONTAINS_URL.DESCRIPTION'],
  ['4711', 'ERRORS.FULLNAME_CONTAINS_ONLY_NUMBERS.DESCRIPTION'],
  ['a b c d e f', 'ERRORS.FULLNAME_MAX_WORDS.DESCRIPTION'],
])('the full name %j: %s', (fullname, problem) => {
  expect(validateFullname(fullname)).toBe(problem)
})

test('the entries of a list bear its own names, where it has some', () => {
  const list = { itemName: 'Lead', itemNamePlural: '' }
  expect([
    getListEntryNameForList({ list }),
    getListEntryNameForList({ list, amount: 2 }),
    getListEntryNameForList(),
  ]).toEqual(['Lead', 'Items', 'Item'])
})
