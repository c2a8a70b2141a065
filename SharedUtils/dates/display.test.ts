/*
 * Checks how dates and durations are read, written for people and stored. Tables cover the reading
 * and naming of durations and the display of dates in Berlin. Single tests then cover calendar
 * days, overlaps, storing and the fallback for an unknown zone.
 */
import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { differenceInCalendarDays, toISODateString } from './days'
import { getDateDisplayString } from './display'
import { formatDuration, nameDurationUnit, splitDurationString } from './durations'
import { rangesOverlap } from './moments'
import { getUniversalDateTime } from './zones'

// '1 constructor' names a property that plain objects inherit, which must not pass for a unit. The
// 200,000 spaces have to be turned down before the test times out, which rules out a pattern that
// backtracks badly over them.
test.each([
  ['3 days', [3, 'day']],
  [' - 2 hours', [-2, 'hour']],
  ['--2 days', [2, 'day']],
  ['+2 days', [2, 'day']],
  ['-0 days', [0, 'day']],
  ['about 1M', [1, 'month']],
  ['12', null],
  ['5 parsecs', null],
  ['1 constructor', null],
  ['abc', null],
  [null, null],
  [`${' '.repeat(200_000)}x`, null],
])('the duration %.20j', (text, expected) => {
  // `toEqual` tells 0 from -0, so '-0 days' has to give a plain 0.
  expect(splitDurationString(text)).toEqual(expected)
})

// Hours appear just where they come out whole: 7200 seconds are 2 hours, but 3725 are 62 minutes
// with 5 seconds dropped.
test.each([
  [7200, 'seconds', undefined, '2 hours'],
  [3600, 'seconds', 'de', '1 Stunde'],
  [3725, 'seconds', undefined, '62 minutes'],
  [20, 'seconds', undefined, '0 minutes'],
  [2, 'weeks', undefined, '14 days'],
  [Number.NaN, 'seconds', undefined, '0 minutes'],
])('%s %s last', (value, unit, locale, expected) => {
  expect(formatDuration(value, unit, locale)).toBe(expected)
})

// Russian needs three forms, so the numbers 1, 2 and 5 each ask for a different one.
test.each([
  ['ru', 'day', ['день', 'дня', 'дней']],
  ['de', 'month', ['Monat', 'Monate', 'Monate']],
  // Traditional characters.
  ['zh', 'hour', ['小時', '小時', '小時']],
] as const)('in %s a %s has its own word behind 1, 2 and 5', (language, unit, expected) => {
  expect([1, 2, 5].map(number => nameDurationUnit(unit, number, language))).toEqual(expected)
})

const german = { dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm' } as const
const american = { dateFormat: 'MM/DD/YYYY', timeFormat: 'h:mm A' } as const
/**
 * 09:05 in Berlin, which is two hours ahead of UTC on this day.
 */
const morning = '2024-05-13T07:05:00.000Z'
const noon = '2024-05-13T10:00:00.000Z'
/**
 * Already 14 May in Berlin, so a range up to here shows two dates.
 */
const nextMidnight = '2024-05-13T22:00:00.000Z'
test.each([
  ['a day', { startDate: '2024-05-13', userSettings: german }, '13.05.2024'],
  ['days', { startDate: '2024-05-13', endDate: '2024-05-14', userSettings: german }, '13.05.2024 - 14.05.2024'],
  [
    'a day with a length',
    { startDate: '2024-05-13', duration: '2 days', userSettings: american, locale: 'de' },
    '05/13/2024 - 2 Tage',
  ],
  [
    'a day, only the time',
    { startDate: '2024-05-13', endDate: '2024-05-14', timeOnly: true, userSettings: german },
    '',
  ],
  ['a time', { startDate: morning, hasTime: true, userSettings: american }, '05/13/2024 9:05 AM'],
  [
    'times of a day',
    { startDate: morning, endDate: noon, hasTime: true, userSettings: american },
    '05/13/2024 9:05 AM - 12:00 PM',
  ],
  [
    'times of two days',
    { startDate: noon, endDate: nextMidnight, hasTime: true, userSettings: american },
    '05/13/2024 12:00 PM - 05/14/2024 12:00 AM',
  ],
  [
    'only the times',
    { startDate: noon, endDate: nextMidnight, hasTime: true, timeOnly: true, userSettings: german },
    '12:00 - 00:00',
  ],
  ['nothing', { startDate: null, userSettings: german }, undefined],
])('people read %s', (_case, value, expected) => {
  // `toBe` keeps an empty text, for a day asked for its time, apart from undefined, for no date.
  expect(getDateDisplayString({ timezone: 'Europe/Berlin', ...value })).toBe(expected)
})

test('days between dates are those of the calendar', () => {
  const read = getUniversalDateTime({ timezone: 'Europe/Berlin' })
  const days = (left: string, right: string) =>
    differenceInCalendarDays(read(left) as Temporal.ZonedDateTime, read(right) as Temporal.ZonedDateTime)
  // The first pair lies 46 hours apart but on neighbouring dates. The second is exactly 24 hours
  // apart, yet two dates, and negative because the left one is earlier.
  expect([
    days('2024-05-11T23:00+02:00', '2024-05-10T01:00+02:00'),
    days('2024-03-30T23:00+01:00', '2024-04-01T00:00+02:00'),
  ]).toEqual([1, -2])
  expect(() => differenceInCalendarDays(new Date() as never, read())).toThrow('dateLeft did not pass custom check')
})

test('a day without a length overlaps the stretch that begins with it', () => {
  // Both ends belong to a range, so touching at 5 is enough, while 4 and 5 don't meet.
  expect([rangesOverlap([5, 5], [5, 9]), rangesOverlap([1, 4], [5, 9]), rangesOverlap([1, 20], [5, 9])]).toEqual([
    true,
    false,
    true,
  ])
})

test('a date is stored as its day, or as its moment', () => {
  const date = new Date('2024-03-01T22:30:00Z')
  // 22:30Z is 00:30 on the next day in Cairo.
  expect(toISODateString({ date, timezone: 'Africa/Cairo' })).toBe('2024-03-02')
  expect(toISODateString({ date, hasTime: true })).toBe('2024-03-01T22:30:00.000Z')
})

test('an unknown zone is the device’s own', () => {
  expect(getUniversalDateTime({ timezone: 'Mars/Olympus' })().timeZoneId).toBe(Temporal.Now.timeZoneId())
})
