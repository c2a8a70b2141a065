/*
 * Opens a page for a user with each date format and checks that the client's locale then puts day
 * and month in that order.
 */
import { expect, test } from 'vitest'
import { getLocale } from '#client/core'
import { testUser } from '../../store/testing'
import { openTestPage } from '../../testing'

test.each([
  ['DD/MM/YYYY', '6 Jan'],
  ['MM/DD/YYYY', 'Jan 6'],
] as const)(
  'whoever reads English dates as %s sees them in that order also where the month has its name',
  async (dateFormat, written) => {
    await openTestPage({ user: { settings: { ...testUser.settings, dateFormat } } })
    // Noon in UTC is still the sixth in most time zones a test may run in.
    const date = new Date('2031-01-06T12:00:00Z')
    expect(date.toLocaleDateString(getLocale(), { day: 'numeric', month: 'short' })).toBe(written)
  },
)
