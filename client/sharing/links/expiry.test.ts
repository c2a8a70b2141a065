import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { describeEnd, type Expiry, findEnd, getTomorrow } from './expiry'

test.each<[Expiry, string | undefined]>([
  ['never', undefined],
  // The clocks go back on the 25th.
  ['seven-days', '2026-10-31T00:00:00+01:00[Europe/Berlin]'],
  ['custom', '2026-10-25T00:00:00+02:00[Europe/Berlin]'],
])('a link that ends: %s', (expiry, end) => {
  const now = Temporal.ZonedDateTime.from('2026-10-24T15:00[Europe/Berlin]')
  expect(findEnd(expiry, getTomorrow(now), now)?.toString()).toBe(end)
})

test.each([
  [null, 'none'],
  ['2026-10-24T09:59:00Z', 'over'],
  ['2026-10-25T09:00:00Z', 'soon'],
  ['2026-10-25T10:00:00Z', 'later'],
])('an end at %s is: %s', (end, expected) => {
  expect(describeEnd(end, Date.parse('2026-10-24T10:00:00Z'))).toBe(expected)
})
