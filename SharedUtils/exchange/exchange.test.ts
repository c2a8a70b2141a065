import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { disarm, undoDisarm } from './cells'
import { readColumn } from './read-column'
import type { Notation } from './write-values'

const american: Notation = {
  dateFormat: 'MM/DD/YYYY',
  timeFormat: 'h:mm A',
  timezone: 'America/New_York',
  hasDecimalComma: false,
}
const german: Notation = {
  dateFormat: 'DD.MM.YYYY',
  timeFormat: 'HH:mm',
  timezone: 'Europe/Berlin',
  hasDecimalComma: true,
}

test.each<[string, string[], Notation, string, object?]>([
  ['thousands for one', ['1.500', ''], german, 'Number', { number: 1500 }],
  ['decimals for the other', ['1.500'], american, 'Number', { number: 1.5 }],
  ['a foreign notation throughout', ['1.500', '-0.25'], german, 'Number', { number: 1.5 }],
  ['amounts', ['-$1,200.50', '$3'], american, 'Number', { number: -1200.5 }],
  ['two currencies', ['$1', '2 €'], american, 'Textfield'],
  ['postal codes', ['10115', '01067'], german, 'Textfield'],
  ['more digits than a number holds', ['12345678901234567891'], german, 'Textfield'],
  ['one cell that is no number', ['1', '2', 'n/a'], german, 'Textfield'],
  ['the month first', ['03/04/2030'], german, 'Date', { date: '2030-03-04', hasTime: false }],
  ['the day first, as a later cell shows', ['03/04/2030', '25/04/2030'], american, 'Date', { date: '2030-04-03' }],
  [
    'a time in the zone of the person',
    ['07/01/2030 12:30 AM'],
    american,
    'Date',
    { date: '2030-07-01T04:30:00.000Z', hasTime: true },
  ],
  ['a moment with its own zone', ['2030-07-01T10:00:00+02:00'], american, 'Date', { date: '2030-07-01T08:00:00.000Z' }],
  ['a duration', ['1.2.2030 for 3 days'], german, 'Date', { date: '2030-02-01', duration: '3 days' }],
  ['a date with words', ['1.2.2030 for Anna'], german, 'Textfield'],
  ['a day that no month has', ['30.02.2030'], german, 'Textfield'],
  ['ticks', ['Ja', 'nein'], german, 'Checkbox', { checked: true }],
  ['an address that runs code', ['javascript:alert(1)'], german, 'Textfield'],
  ['words that come again', ['red, blue', 'red', 'blue'], german, 'Categories', { categoryNames: ['red', 'blue'] }],
])('a column of %s', (_case, cells, notation, type, first = { text: cells[0] }) => {
  const column = readColumn(cells, notation)
  expect([column.type, column.values[0]]).toMatchObject([type, first])
})

test.each(['=1+1', '+49 30', '-5', '@A1', '\t1', '\r1', '  =1', "'=1", "''+1"])(
  '%j is harmless in a cell, and comes back',
  text => {
    expect(disarm(text)).toBe(`'${text}`)
    expect(undoDisarm(disarm(text))).toBe(text)
  },
)
