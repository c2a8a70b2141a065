/*
 * Checks the tables and text helpers of this folder with fixed examples, mostly rows of input and
 * expected result that each run as a test of their own. Every call is pure, so the tests share no
 * state and their order is free. Several expectations pin positions and counts in the tables, so
 * changing a table can mean changing them here.
 */
import { expect, test } from 'vitest'
import { getColorForNewCategory } from './colors'
import { currencies, getCurrencyOf, sortCurrencies } from './currencies'
import { getStartOfTheWeek } from './dates'
import { joinNames, joinSentences, writeWithName } from './joining'
import { getLanguageForTag } from './languages'
import { decimalPatterns } from './numbers'
import { mentionUsernameRegex, validUsernameRegex } from './usernames'

// "1.234" fits both patterns, as thousands or as decimals, but "0.125" only the point, since a
// group of thousands can't begin with 0. An exponent needs its sign.
test.each([
  ['1.234,56', 'comma'],
  ['1,234.56', 'point'],
  ['1.234', 'comma point'],
  ['1,234', 'comma point'],
  ['1,5', 'comma'],
  ['1.5', 'point'],
  ['0,125', 'comma'],
  ['0.125', 'point'],
  ['-', ''],
  ['+,5', 'comma'],
  ['-.5', 'point'],
  ['1e+5', 'comma point'],
  ['1e5', ''],
  ['12.34.567', ''],
  ['', 'comma point'],
])('%j is a number with %s', (typed, expected) => {
  const matching = [decimalPatterns.COMMA.test(typed) && 'comma', decimalPatterns.POINT.test(typed) && 'point']
  expect(matching.filter(Boolean).join(' ')).toBe(expected)
})

test('currencies can be told apart by what people see, and are found by what fields keep', () => {
  const all = Object.values(currencies)
  // Two currencies with one symbol would make the set smaller than the 118 rows.
  expect(new Set(all.map(currency => currency.symbol)).size).toBe(118)
  // The first three stand outside the order by code.
  const codes = all.slice(3).map(currency => currency.code)
  // Sorts a copy: `sort` works in place and would otherwise compare the list with itself.
  expect(codes).toEqual([...codes].sort())
  expect([{ code: 'JPY' }, { code: 'EUR', symbol: 'Euro' }, { code: 'XYZ' }, null].map(getCurrencyOf)).toEqual([
    { symbol: '¥', decimal_digits: 0 },
    { symbol: 'Euro', decimal_digits: 2 },
    { symbol: 'XYZ', decimal_digits: 2 },
    { symbol: '', decimal_digits: 2 },
  ])
  // In Estonia people pay in euros.
  expect(['GB', 'EE', undefined].map(region => sortCurrencies(region)[0]?.code)).toEqual(['GBP', 'USD', 'USD'])
})

// "constructor" is inherited by every object, so only a check of own keys leads it to English.
test.each([
  ['pt-BR', 'pt'],
  ['zh-TW', 'zh'],
  ['de_AT', 'de'],
  ['JA', 'ja'],
  ['sv-SE,fr;q=0.8', 'fr'],
  ['nl', 'en'],
  ['constructor', 'en'],
])('a browser in %s shows %s', (tag, language) => {
  expect(getLanguageForTag(tag)).toBe(language)
})

test.each([
  ['pt-BR', 'Ana, Tom', 'Sim. Não.', 'Total: 3'],
  ['ja', 'Ana、Tom', 'Sim.Não.', 'Total：3'],
  ['zh-Hant', 'Ana、Tom', 'Sim.Não.', 'Total：3'],
  ['fr', 'Ana, Tom', 'Sim. Não.', 'Total\u00a0: 3'],
  ['', 'Ana, Tom', 'Sim. Não.', 'Total: 3'],
])('names, sentences and values side by side in “%s”', (language, names, sentences, total) => {
  expect(writeWithName('Total', '3', language)).toBe(total)
  expect(joinNames(['Ana', 'Tom'], language)).toBe(names)
  expect(joinSentences(['Sim.', 'Não.'], language)).toBe(sentences)
})

test.each([
  ['abc', false],
  ['a_b-1', true],
  ['anna.b', false],
  ['a'.repeat(100), true],
  ['a'.repeat(101), false],
])('the user name %s is valid: %s', (name, isValid) => {
  expect(validUsernameRegex.test(name)).toBe(isValid)
})

// `matchAll` throws without the flag "g".
test('a mention begins a word', () => {
  expect([...'@all and @Anna-b, not me@home'.matchAll(mentionUsernameRegex)].map(([, mention]) => mention)).toEqual([
    '@all',
    '@Anna-b',
  ])
})

test('settings that say nothing have an answer', () => {
  expect(
    [getStartOfTheWeek('Sun'), getStartOfTheWeek('Tue'), getStartOfTheWeek(null)].map(start => start.isoWeekday),
  ).toEqual([7, 1, 1])
  // The palette has 35 colours: 35 % 35 is 0, the first again.
  expect([32, 35].map(count => getColorForNewCategory(count).colorHex)).toEqual(['#181716', '#43bfff'])
})
