import { expect, onTestFinished, test } from 'vitest'
import { device } from '#client/core'
import type { FieldTypeName } from '#shared/elements/element-categories'
import { aField, anEntry } from '#shared/entries/testing'
import { findTelling, fitWidth } from './fitting-widths'

const widthOf = (type: FieldTypeName, ...texts: string[]) => fitWidth(aField(type, 'Due'), texts)

test('a column is as wide as its longest value, within the bounds of its type', () => {
  const day = widthOf('Date', '', '12/04/2026')
  expect(day).toBeGreaterThan(widthOf('Date'))
  // What these need in the browser, with the room beside them.
  expect(day).toBeGreaterThan(97)
  expect(widthOf('Date', '2027-02-13')).toBeGreaterThan(105)
  expect(widthOf('Date', '12/04/2026', '12/04/2026 6:00 PM')).toBeGreaterThan(day + 50)
  expect(widthOf('Number', '€ 780.00', '€ 27,040.00')).toBeGreaterThan(widthOf('Number', '€ 780.00'))
  // Several people are their faces alone.
  expect(widthOf('Persons', 'Mara Lindqvist, Tomasz Zieliński')).toBeLessThan(widthOf('Persons', 'Mara Lindqvist'))
  expect(widthOf('Textfield', 'A long text '.repeat(30))).toBe(240)
})

test('one of many that is longer than all others makes its column wide enough', () => {
  const entries = Array.from({ length: 500 }, (_, row) =>
    anEntry(`${row}`, {
      paid_number: row === 77 ? -1_234_567.89 : 5,
      due_date: '2027-01-12T10:15:00.000Z',
      due_hasTime: true,
      ...(row === 133 && { due_endDate: '2027-01-14T10:15:00.000Z' }),
    } as object),
  )
  const find = (type: FieldTypeName, uuid: string) => findTelling(aField(type, uuid), entries).map(entry => entry.uuid)
  expect([find('Number', 'paid'), find('Date', 'due')]).toEqual([
    expect.arrayContaining(['77']),
    expect.arrayContaining(['133']),
  ])
  expect(widthOf('Date', '01/12/2027 9:15 AM')).toBe(widthOf('Date', '01/12/2027 10:15 AM'))
})

test('dates and amounts are whole on phones, too, whose letters are larger', () => {
  device.isPhone = true
  onTestFinished(() => {
    device.isPhone = false
  })
  // What these need there, with the room beside them.
  expect(widthOf('Date', '03/21/2027')).toBeGreaterThan(113)
  expect(widthOf('Number', '1,200.00')).toBeGreaterThan(89)
})
