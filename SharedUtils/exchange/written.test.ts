/*
 * Reading is tested here as a whole: findNotation first looks at the cells and settles how they
 * are written, then readForField turns them into values for a field. The tables of
 * written.cases.ts go through this once as seen and once as unseen. Exported values and durations
 * in the words of each language must survive the way out and back. The last test limits the time
 * that long cells and columns may take.
 */
import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import type { EntryValueTypes } from '#contract/entries'
import type { ElementData, ListElement } from '#contract/lists'
import { getDateDisplayString } from '../dates/display'
import { splitDurationString } from '../dates/durations'
import { elementcategoriesByName, type FieldTypeName } from '../elements/element-categories'
import { aField, anEntry } from '../entries/testing'
import { languages } from '../formats/languages'
import { disarm, findNamed } from './cells'
import { findNotation } from './find-notation'
import { readColumn } from './read-column'
import { canFillFromFile, readForField } from './read-for-field'
import { makeValueWriter } from './write-values'
import { dateCases, numberCases, type WrittenCase, writers } from './written.cases'

type Value = Partial<EntryValueTypes>

/** As a file, a paste or a conversion of a single text. */
function read({ writer, text }: WrittenCase<unknown>, element: ListElement, isSeen: boolean) {
  // The text stands as a table of one row and one cell, so only the text itself and the habits of
  // its writer can tell the notation.
  const notation = findNotation([[text]], { ...writers[writer], isSeen })
  return readForField([text], { element, notation }).values[0]
}

test.each(numberCases)('$writer "$text" is the number $value', written => {
  const element = aField('Number', 'f', written)
  // Seen first, then unseen. The expectation below has the same order, and a short case must give
  // undefined in the second place.
  const numbers = [true, false].map(isSeen => read(written, element, isSeen)?.number)
  expect(numbers).toEqual([written.value, written.isShort ? undefined : written.value])
})

test.each(dateCases)('$writer "$text" is the date $value', written => {
  const { value, isShort } = written
  // `value` is spread last, so that its own end or duration replaces the null. For a case without
  // a value `whole` stays undefined.
  const whole = value && { endDate: null, duration: null, hasTime: value.date?.includes('T'), ...value }
  const dates = [true, false].map(isSeen => read(written, aField('Date', 'f'), isSeen))
  expect(dates).toEqual([whole, isShort ? undefined : whole])
})

/**
 * The first name contains ", ", which also stands between values in the export below, so a plain
 * split would tear it apart.
 */
const names = ['Salt, pepper', 'To do', 'Entrée']
/**
 * An id is the position plus one. For an unknown name indexOf gives -1, the sum is 0, and `||`
 * makes it undefined.
 */
const findIds = (cell: string) => findNamed(cell, name => names.indexOf(name) + 1 || undefined)
/**
 * Yen have no decimals, so "43.225" would come back as 43225. The yen rows prove that writeNumber
 * prevents this.
 */
const [inEuros, inYen] = ['EUR', 'JPY'].map(
  code => ({ format: { name: 'currency' }, currencyFormat: { code } }) as ElementData,
)
const labels = { predefinedCategories: names.map((name, index) => ({ id: index + 1, name })) } as ElementData
/**
 * The nulls are needed, because toEqual tells null from a missing key.
 */
const days = { endDate: null, duration: null, hasTime: false }
const times = { endDate: null, duration: null, hasTime: true }

/** Each type that a file may fill, with values that are easily lost. What names something is written by these names. */
const exported: Readonly<Partial<Record<FieldTypeName, readonly (readonly [Value, ElementData?, object?])[]>>> = {
  Textfield: ['Harbour Street 5\n20457 Hamburg', '=1+1', "'quoted'", '03/04/2027', '1.500', '- none'].map(text => [
    { text, textType: 'plain' },
  ]),
  Number: [
    ...[0, -0.125, 1234.5678, 1500, 1_234_567.5, 1e21, 9007199254740991].map(number => [{ number }] as const),
    ...[1850.25, -3, 0.005].map(number => [{ number }, inEuros] as const),
    ...[43.225, -0.125, 1250, 1234.567].map(number => [{ number }, inYen] as const),
  ],
  Date: [
    [{ ...days, date: '2027-04-03' }],
    [{ ...days, date: '1931-12-13' }],
    [{ ...days, date: '2027-04-03', endDate: '2027-05-01' }],
    [{ ...days, date: '2027-04-03', duration: '3 days' }],
    [{ ...times, date: '2027-04-03T22:05:00.000Z' }],
    [{ ...times, date: '2027-04-03T08:00:00.000Z', endDate: '2027-04-04T09:30:00.000Z' }],
  ],
  Checkbox: [[{ checked: true }], [{ checked: false }]],
  Link: ['https://münchen.example/ü?a=1,2', 'www.flour.example', 'ana@flour.example'].map(link => [{ link }]),
  Categories: [[3], [1], [1, 2]].map(categories => [
    { categories },
    labels,
    { categories_sort: categories.map(id => ({ name: names[id - 1] })) },
  ]),
  Persons: [[{ persons: [3, 2] }, undefined, { persons_sort: [{ displayname: names[2] }, { displayname: names[1] }] }]],
  References: [
    [
      { references: [1, 3] as never },
      undefined,
      { references_sort: [{ displayString: names[0] }, { displayString: names[2] }] },
    ],
  ],
}

const typeNames = Object.keys(elementcategoriesByName) as FieldTypeName[]
test.each(typeNames.filter(type => canFillFromFile(aField(type, 'f'))))('an export of %s is read again', type => {
  const cases = exported[type] ?? []
  // A type that becomes fillable from files fails here until `exported` has values for it.
  expect(cases.length).toBeGreaterThan(0)
  for (const writer of ['german', 'american', 'french', 'polish', 'japanese'] as const)
    for (const [value, elementData = {}, shown = {}] of cases) {
      const element = aField(type, 'f', { elementData })
      // An entry keeps the parts of a field under its id, such as "f_number". What is only shown,
      // like the sorted names, goes in for the writer but isn't expected back.
      const values = Object.entries({ ...value, ...shown }).map(([key, part]) => [`f_${key}`, part])
      // Without showsNumbers and readersLanguage, numbers keep all their digits and durations are
      // not put into a reader's words.
      const manner = { ...writers[writer], betweenValues: ', ', yes: 'Ja', no: 'Nein' }
      const cell = makeValueWriter(element, manner)(anEntry('a', Object.fromEntries(values)))
      const notation = findNotation([[cell]], writers[writer])
      const read = readForField([type === 'Number' ? cell : disarm(cell)], {
        element,
        notation,
        findPeople: findIds,
        findEntries: findIds as never,
      })
      // Writer and cell stand on both sides only so that a failure shows them.
      expect([writer, cell, read.values[0]]).toEqual([writer, cell, value])
    }
})

test.each(Object.keys(languages))('a date with a duration is read as it is shown in %s', language => {
  const element = aField('Date', 'f')
  const notation = { ...writers.german, language }
  for (const unit of ['minute', 'hour', 'day', 'week', 'month', 'year'])
    for (const number of [1, 3, 5]) {
      const startDate = '2031-03-04T08:05:00.000Z'
      const length = { hasTime: true, duration: `${number} ${unit}` }
      const reader = { timezone: notation.timezone, userSettings: notation, locale: language }
      const text = getDateDisplayString({ startDate, ...length, ...reader }) ?? ''
      const [read] = readForField([text], { element, notation: findNotation([[text]], notation) }).values
      // Compared in parts, since the unit may come back in another form than it went in.
      expect([text, read?.date, splitDurationString(read?.duration)]).toEqual([text, startDate, [number, unit]])
    }
})

test('time grows evenly with a text, and with the rows of a column', () => {
  // Each repeats one part 100,000 times and ends in "!", so a pattern that matches almost to the
  // end fails there and may try again from many places.
  const cells = ['1', ' ', '-', '9:', '1 1', '"a', '1.', 'a.', '万1', '€ '].map(part => `1${part.repeat(100_000)}!`)
  // Time of the processor, not of the clock, so waiting for other programs doesn't count.
  const start = process.cpuUsage()
  const notation = findNotation([cells], writers.german)
  for (const type of ['Number', 'Date', 'Link', 'Checkbox', 'Categories'] as const)
    expect(readForField(cells, { element: aField(type, 'f'), notation }).unread).toHaveLength(cells.length)
  readColumn(cells, notation)
  readColumn(
    Array.from({ length: 50_000 }, (_, row) => `Order ${row}`),
    notation,
  )
  // In microseconds. Where time grew with the square, one of them took minutes.
  expect(process.cpuUsage(start).user).toBeLessThan(5_000_000)
})
