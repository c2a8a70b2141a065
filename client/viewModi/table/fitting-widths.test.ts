import { expect, test } from 'vitest'
import type { FieldTypeName } from '#shared/elements/element-categories'
import { aField } from '#shared/entries/testing'
import { fitWidth } from './fitting-widths'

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
