/*
 * Checks the texts that getFormattedNumberText and getLastingNumberText give for a number, a
 * decimal format and a field. The second builds on the first: it takes out the marks between
 * thousands and, outside of amounts, a trailing "00" with its mark.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getFormattedNumberText, getLastingNumberText } from './numbers'

const error = vi.spyOn(console, 'error')
beforeEach(() => void error.mockImplementation(() => {}))
afterEach(() => void error.mockReset())

const field = (name?: string, currencyFormat?: object) => ({
  elementData: { format: name ? { name } : null, currencyFormat },
})
const [comma, point] = [0, 1] as const
const euro = field('currency', { code: 'EUR' })

// 27.314999999999998 first becomes 27.315 and so rounds up to 27.32. JPY asks for no decimals but
// allows two, so 1234.5 keeps its one.
test.each([
  [1234.5, point, field('decimal'), '1,234.50'],
  [1234.5, comma, field(), '1.234,50'],
  [1.005, point, field(), '1.01'],
  [27.314999999999998, point, field(), '27.32'],
  [123_456_789_012.34, point, field(), '123,456,789,012.34'],
  [-2.345, point, field(), '-2.35'],
  [-0.001, point, field(), '0.00'],
  [2, comma, field('integer'), '2'],
  [2.5, point, field('integer'), '2.5'],
  [1234.5, comma, euro, '€ 1.234,50'],
  [1234, point, field('currency', { code: 'JPY' }), '¥ 1,234'],
  [1234.5, point, field('currency', { code: 'JPY' }), '¥ 1,234.5'],
  [1.5, point, field('currency', { code: 'KWD', symbol: 'KD' }), 'KD 1.500'],
  ['12.5 apples', point, field(), '12.50'],
  ['abc', point, field(), ''],
  [Number.NaN, point, field(), ''],
  [null, point, field(), ''],
  [{} as never, point, field(), ''],
])('%j is shown as a number', (number, decimalFormat, listElement, expected) => {
  expect(getFormattedNumberText({ number, decimalFormat, listElement })).toBe(expected)
})

test.each([
  ['Année', '1847'],
  ['Baujahr', '1847'],
  ['Año de fabricación', '1847'],
  ['Год выпуска', '1847'],
  ['製造年', '1847'],
  ['연도', '1847'],
  ['Year', '1847'],
  ['Year-end stock', '1,847'],
  ['Jahresumsatz', '1,847'],
])('a field named %s shows %s', (name, expected) => {
  const listElement = { ...field('integer'), name }
  expect(getFormattedNumberText({ number: 1847, decimalFormat: point, listElement })).toBe(expected)
  // Five digits are no year, so the mark comes back even under a name for years.
  expect(getFormattedNumberText({ number: 12_000, decimalFormat: point, listElement })).toBe('12,000')
})

// 6 is first "6,00" and loses its end, while 6.50 and the euro's 6.00 keep theirs.
test.each([
  [1200, comma, field('integer'), '1200'],
  [6, comma, field(), '6'],
  [6.5, point, field(), '6.50'],
  [1_234_560.75, comma, euro, '€ 1234560,75'],
  [6, point, euro, '€ 6.00'],
])(
  '%d stays in a text that people of several countries read, as it can only be meant',
  (...[number, decimalFormat, listElement, expected]) => {
    expect(getLastingNumberText({ number, decimalFormat, listElement })).toBe(expected)
  },
)
