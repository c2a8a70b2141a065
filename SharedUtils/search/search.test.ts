import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { aField } from '../entries/testing'
import { compileSearch, matchesSearchQuery } from './matches'
import { getScoreForEntry, readSearchQuery } from './scores'
import { readSearchedText, toSearchPattern } from './searched-text'

const elements = [
  aField('Textfield', 'title', { isPrimary: true }),
  aField('Textfield', 'notes'),
  aField('Persons', 'people'),
  aField('Categories', 'stage'),
  aField('Number', 'price'),
  aField('Date', 'due'),
]

test.each<[query: string, entry: object, score: number]>([
  ['red car', { displayString: 'Red Car', notes_text: 'red car' }, 5000],
  ['red car', { displayString: 'the red cars' }, 1000],
  ['red car', { displayString: 'a car painted red' }, 200],
  ['car', { displayString: 'cars and cars' }, 100],
  [
    'red car',
    { displayString: 'Bike', people_persons_sort: [{ username: 'redcar', displayname: 'Red Car', initials: 'red' }] },
    52,
  ],
  [
    'red car',
    { title_text: 'red', notes_text: 'a red one', stage_categories_sort: [{ name: 'Car' }, { name: 'Red Car' }] },
    52,
  ],
  ['12', { price_number: 12, checklists: [{ items: [{ text: '12 eggs' }, { text: 'milk' }] }] }, 51],
  ['riviere 8', { displayString: 'Keys, Rivière 8' }, 1000],
  ['rivière 8', { displayString: 'Riviere 8' }, 100],
  ['o’brien', { displayString: "O'Brien" }, 5000],
  ['hauptstrasse 8', { displayString: 'Hauptstraße 8' }, 5000],
  ['hauptstraße 8', { displayString: 'HAUPTSTRASSE 8' }, 5000],
  ['königstrasse', { displayString: 'Königstraße' }, 5000],
  ['istanbul', { displayString: 'İstanbul' }, 5000],
  ['İstanbul', { displayString: 'istanbul' }, 5000],
  ['ışık', { displayString: 'Işık' }, 5000],
  ['içel sınavı', { displayString: 'İÇEL SINAVI' }, 5000],
  ['中３', { displayString: '中3' }, 5000],
  ['マルヤ', { displayString: 'ｳﾄﾞﾝ ﾏﾙﾔ' }, 100],
  ['ｶﾞﾗｽ', { displayString: 'ガラス' }, 5000],
  ['中3', { displayString: '中３' }, 5000],
  ['abc　陽菜', { displayString: 'ABC 陽菜' }, 5000],
  ['07700900123', { notes_text: 'Call 07700 900123, or (0)7700-900 124' }, 1],
  ['07700900124', { notes_text: 'Call 07700 900123, or (0)7700-900 124' }, 1],
  ['90012307', { notes_text: '07700 900123\n07700 900124' }, 0],
  ['13,50', { price_number: 13.5 }, 1],
  ['x', {}, 0],
])('"%s" in %o scores %i', (query, entry, score) => {
  expect(getScoreForEntry({ ...readSearchQuery(query), entry: entry as ListEntry, elements })).toBe(score)
})

test('long words of Turkish letters are looked for in long texts at once', () => {
  const typed = `i\u0307${'i'.repeat(18)}x`
  const text = 'i'.repeat(20_000)
  const began = performance.now()
  expect(readSearchedText(text)(typed)).not.toContain(typed)
  expect(readSearchedText(`${text}X`)(typed)).toContain(typed)
  expect(text).not.toMatch(new RegExp(toSearchPattern(`ı${typed}`), 'gi'))
  expect(performance.now() - began).toBeLessThan(1000)
})

test.each<[query: string, modus: string, entry: object, isFound: boolean]>([
  ['re', 'contains', { people_persons_sort: [{ initials: 'RE' }] }, true],
  ['12', 'startsWith', { price_number: 125 }, true],
  ['ca', 'equals', { stage_categories_sort: [{ name: 'Car' }] }, false],
  ['2031', 'contains', { due_date: '2031-03-01' }, false],
  // A date has no text of its own, which counts as an empty one.
  ['', 'isEmpty', { title_text: 'a', notes_text: 'a', price_number: 1 }, true],
])('"%s" as %s in %o: %s', (query, modus, entry, isFound) => {
  const byUuid = Object.fromEntries(elements.map(element => [element.uuid, element]))
  expect(matchesSearchQuery(entry, query, modus, byUuid)).toBe(isFound)
})

test.each([
  ['riviere', 'Rue de la RIVIÈRE 8', 'RIVIÈRE'],
  ['Rivière', 'Riviere, Rivière', 'Rivière'],
  ['(c++)', 'Łódź (C++)', '(C++)'],
  ['lodz (', 'Łódź (C++)', 'Łódź ('],
  ['o’b', "Peter O'Brien", "O'B"],
  ["l'é", 'Rue de l’École', 'l’É'],
  ['Strasse', 'Hauptstraße', 'straße'],
  ['straße', 'HAUPTSTRASSE', 'STRASSE'],
  ['ışık', 'Merve Işık', 'Işık'],
  ['İstanbul'.toLowerCase(), 'Neu in İstanbul', 'İstanbul'],
])('"%s" is marked in "%s"', (typed, text, marked) => {
  expect(new RegExp(toSearchPattern(typed), 'i').exec(text)?.[0]).toBe(marked)
})

test.each<[query: string, number: number, isFound: boolean]>([
  ['13.50', 13.5, true],
  ['£ 13,5', 13.5, true],
  ['1.234,50 €', 1234.4999999, true],
  ['1,234', 1234.5, true],
  ['0,129', 0.129, true],
  ['13.5', 13.47, false],
  ['31.12.', 3112, false],
])('whoever searches for %s as a screen writes it finds %d: %s', (query, number, isFound) => {
  const find = (isSearch: boolean) => compileSearch(query, 'contains', elements, isSearch)({ price_number: number })
  expect(find(true)).toBe(isFound)
  // A stored filter, by which people may be kept from entries, goes by its letters.
  expect(find(false)).toBe(false)
})
