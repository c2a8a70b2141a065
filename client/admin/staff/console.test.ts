import 'temporal-polyfill/global'
import { beforeEach, describe, expect, test } from 'vitest'
import { setTexts } from '#client/core'
import type { RetentionRow } from '#contract/staff'
import { activeByDay, countActive } from './figures/active-users'
import { readQuery } from './figures/automation-query'
import {
  formatPercentage,
  getExplanation,
  getPercentageStyle,
  getRowSubTitle,
  getRowTitle,
  periodEndOf,
  rangeOf,
  registrationLines,
  retentionLines,
  shareOf,
  type Unit,
  units,
} from './retention/cohorts'
import { recordOf } from './themes/theme-values'

const [day, week] = units as readonly Unit[] as [Unit, Unit]
beforeEach(() =>
  setTexts({ 'DATE_AND_TIME.DURATION_UNITS.DAYS': 'days', 'DATE_AND_TIME.DURATION_UNITS.WEEK': 'week' } as never, 'en'),
)

const row = (date: string, total: number, ...counts: number[]): RetentionRow => ({
  date,
  total,
  values: [total, ...counts].map((count, offset) => ({
    date: `2024-03-${String(4 + offset).padStart(2, '0')}`,
    count,
  })),
})

describe('retention', () => {
  test.each([
    [1, 1, 1, '100%'],
    [1, 3, 1, '33.3%'],
    [5, 40, 0, '13%'],
    [201, 20_000, 2, '1.01%'],
    [0, 0, 0, '0%'],
  ])('%d of %d with %d decimals is %s', (count, total, precision, written) =>
    expect(formatPercentage(count, total, precision)).toBe(written),
  )

  test('cohorts are named and explained by their period', () => {
    expect([getRowTitle('2024-W09', week), getRowSubTitle('2024-W09', week)]).toEqual(['2024', '9th week'])
    expect([getRowTitle('2024-03-04', day), getRowSubTitle('2024-03-04', day)]).toEqual(['Monday', '04.03.2024'])
    const cohort = row('2024-03-04', 40, 20, 10, 5)
    expect(getExplanation(cohort.values[3] as never, cohort, day)).toBe(
      '13% of users that registered on Mon, 04.03.2024 were still active 3 days later.',
    )
  })

  test('the largest share is the darkest, and equal ones are all dark', () => {
    const rows = [row('2024-03-04', 10, 5, 1), row('2024-03-05', 10, 8)]
    const lightness = (share: number, all: readonly RetentionRow[]) =>
      getPercentageStyle(1, share, rangeOf(all)).background.split(', ')[2]
    expect([lightness(0.8, rows), lightness(0.1, rows)]).toEqual(['20%', '80%'])
    expect(lightness(0.5, [row('2024-03-04', 10, 5)])).toBe('20%')
    expect(shareOf(1, 0)).toBe(0)
  })

  test('a point stands for the last cohorts together, and the plain counts stand under their own period', () => {
    const rows = [row('2024-03-04', 10, 5, 5), row('2024-03-05', 30, 3), row('2024-03-06', 0, 0)]
    const [first] = retentionLines(rows, 2, day)
    expect(first?.data).toEqual([
      { x: 'Tue, 05.03.2024', y: 20, count: 8 },
      { x: 'Wed, 06.03.2024', y: 10, count: 3 },
    ])
    expect(retentionLines(rows, 0, day)).toEqual([])
    expect(registrationLines(rows, day).map(({ data }) => data.length)).toEqual([3, 3, 1])
  })

  test('a reference date can begin the range', () => {
    expect(periodEndOf('2024-01-01', 'start', 28, 'day')).toBe('2024-01-29')
    expect(periodEndOf('2024-01-01', 'end', 28, 'day')).toBe('2024-01-01')
  })
})

test.each([
  [{}, 'day', '2024-02-20T00:00:00.000Z', '2024-03-20T23:59:59.999Z'],
  [{ durationUnit: 'hours' }, 'hour', '2024-03-18T15:00:00.000Z', '2024-03-20T15:59:59.999Z'],
  [{ endDate: '2024-03-31T10:00:00Z' }, 'day', '2024-02-29T00:00:00.000Z', '2024-03-31T10:00:00Z'],
  [{ startDate: 'a', endDate: 'b', durationUnit: 'moon' }, 'day', 'a', 'b'],
])('the address %o asks for automations by the %s from %s to %s', (params, durationUnit, startDate, endDate) =>
  expect(readQuery(params, new Date('2024-03-20T15:30:00Z'))).toEqual({ durationUnit, startDate, endDate }),
)

test('active users are counted by their last day, split by when they registered', () => {
  const now = new Date(2024, 2, 20, 12)
  const at = (date: string) => `${date}T12:00:00.000Z`
  const user = (registered: string, seen: string, app = 'base') => ({
    registered_at: at(registered),
    last_seen: at(seen),
    apps: [app],
  })
  const users = [
    user('2024-01-01', '2024-03-20'),
    user('2024-03-19', '2024-03-20'),
    user('2024-03-19', '2024-03-19', 'todos'),
    user('2024-01-01', '2024-03-01'),
  ]
  expect(countActive(users, { registeredDays: 2, appType: null, now })).toBe('Before: 2, After: 2, Total: 4')
  expect(countActive(users, { registeredDays: 0, appType: 'todos', now })).toBe('Before: 1, After: 0, Total: 1')
  const { labels, datasets } = activeByDay(users, 2, { registeredDays: 2, appType: null, now })
  expect(labels).toEqual(['18.03.2024', '19.03.2024', '20.03.2024'])
  expect(datasets.map(({ data }) => data)).toEqual([
    [0, 0, 1],
    [0, 1, 1],
  ])
  expect(activeByDay(users, 0, { registeredDays: 2, appType: null, now })).toEqual({ labels: [], datasets: [] })
})

test('a background is sent as its type has it, and not without the picture that it needs', () => {
  const given = {
    isDark: true,
    isTransparent: true,
    ownTheme: 5,
    colorHex: '  ',
    style: 1,
    resourceRole: null,
  } as const
  expect(recordOf({ ...given, type: 1, hasImage: false })).toBeNull()
  expect(recordOf({ ...given, type: 0, hasImage: true })).toEqual({
    type: 0,
    theme: 3,
    colorHex: null,
    style: 1,
    resourceRole: null,
  })
  expect(recordOf({ ...given, type: 6, hasImage: false })).toEqual({
    type: 6,
    theme: 5,
    colorHex: null,
    resourceRole: null,
  })
})
