import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { isSameResult } from './same-result'

const date = Temporal.ZonedDateTime.from('2031-03-03T09:00[Europe/Berlin]')
const chosen = { date, hasTime: false, endDate: null, duration: null, reminder: null }

test.each([
  ['what the caller has not given', { date, hasTime: false }, true],
  ['another hour of a whole day', { ...chosen, date: date.add({ hours: 2 }) }, true],
  ['the day after', { ...chosen, date: date.add({ days: 1 }) }, false],
  ['no date', { ...chosen, date: null }, false],
])('a date is compared with %s', (_before, before, isSame) => {
  expect(isSameResult(chosen, before)).toBe(isSame)
})
