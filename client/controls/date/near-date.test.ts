import 'temporal-polyfill/global'
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { ObservableValue, setTexts } from '#client/core'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { getLastDay, getNearDate } from './near-date'

const context = {
  settings: getUserSettingsWithDefaults({ timeFormat: 'HH:mm' }),
  timezone: 'Europe/Berlin',
  now$: ObservableValue(Date.parse('2031-03-12T11:00:00Z')),
}
beforeAll(() => setTexts({}))

test.each([
  ['one day', { date: '2031-03-12', hasTime: false, duration: '1 day' }, 'Today', 'Today'],
  ['a length', { date: '2031-03-12', hasTime: false, duration: '3 days' }, 'Mar 12 – 14', 'Friday'],
  ['a last day', { date: '2031-03-12', hasTime: false, endDate: '2031-03-14' }, 'Mar 12 – 14', 'Friday'],
  [
    'an end past midnight',
    { date: '2031-03-12T16:00:00.000Z', hasTime: true, endDate: '2031-03-13T00:30:00.000Z' },
    'Today, 17:00',
    '17:00',
  ],
  ['some hours', { date: '2031-03-12T16:00:00.000Z', hasTime: true, duration: '2 hours' }, 'Today, 17:00', '17:00'],
])('a card shows until when a date with %s lasts', (_case, value, expected, inColumn) => {
  expect(getNearDate(value, context).replaceAll('\u2009', ' ')).toBe(expected)
  expect(getLastDay(value, context)).toBe(inColumn)
})

test.each([
  ['ja', '3月12日～3月14日'],
  ['zh', '3月12日至3月14日'],
  ['ko', '3월 12일~14일'],
])('in %s a range is written like its days', (language, expected) => {
  onTestFinished(() => setTexts({}))
  setTexts({}, language)
  expect(getNearDate({ date: '2031-03-12', hasTime: false, endDate: '2031-03-14' }, context)).toBe(expected)
})
