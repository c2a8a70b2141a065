import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { setTexts } from '#client/core'
import { type StartOfTheWeek, startOfTheWeekValues } from '#shared/formats/dates'
import {
  daysBetween,
  findCoveredDays,
  isWithin,
  pickDay,
  pickDays,
  type RangeSelectionMode,
  weeksOf,
  yearsAround,
} from './calendar-logic'

const { MONDAY, SUNDAY, SATURDAY } = startOfTheWeekValues
const day = (text: string) => Temporal.PlainDate.from(text)
const at = (text: string) => Temporal.ZonedDateTime.from(`${text}[Europe/Berlin]`)
const write = (date: Temporal.ZonedDateTime | null) =>
  date?.toPlainDateTime().toString({ smallestUnit: 'minute' }) ?? null

test.each<[string, StartOfTheWeek, string, string, number[]]>([
  ['2021-02', MONDAY, '2021-02-01', '2021-02-28', [5, 6, 7, 8]],
  ['2026-03', MONDAY, '2026-02-23', '2026-04-05', [9, 10, 11, 12, 13, 14]],
  ['2026-03', SUNDAY, '2026-03-01', '2026-04-04', [10, 11, 12, 13, 14]],
  ['2026-03', SATURDAY, '2026-02-28', '2026-04-03', [10, 11, 12, 13, 14]],
  ['2027-01', MONDAY, '2026-12-28', '2027-01-31', [53, 1, 2, 3, 4]],
  ['2027-01', SUNDAY, '2026-12-27', '2027-02-06', [1, 2, 3, 4, 5, 6]],
])('%s in weeks from %o lasts from %s to %s, weeks %o', (month, start, first, last, numbers) => {
  const weeks = weeksOf(Temporal.PlainYearMonth.from(month), start)
  expect([String(weeks[0]?.days[0]), String(weeks.at(-1)?.days.at(-1))]).toEqual([first, last])
  expect(weeks.map(({ number }) => number)).toEqual(numbers)
  expect(weeks.every(({ days }) => days.length === 7)).toBe(true)
})

test('colleagues read the same number of a week, whichever day theirs begins with', () => {
  setTexts({}, 'pt')
  const month = Temporal.PlainYearMonth.from('2027-01')
  expect([MONDAY, SUNDAY].map(start => weeksOf(month, start).map(({ number }) => number))).toEqual([
    [53, 1, 2, 3, 4],
    [53, 1, 2, 3, 4, 5],
  ])
  setTexts({})
})

test('limits count as days, whatever their time', () => {
  const limits = { minDate: at('2026-03-10T23:00'), maxDate: at('2026-03-20T00:30') }
  expect(['09', '10', '20', '21'].map(each => isWithin(day(`2026-03-${each}`), limits))).toEqual([
    false,
    true,
    true,
    false,
  ])
  expect(daysBetween(day('2026-03-25'), day('2026-03-02'), limits).map(String)).toEqual(['2026-03-10', '2026-03-20'])
})

const now = at('2026-03-01T09:15')
test.each<[string, [string | null, string | null], RangeSelectionMode, string, [string | null, string | null]]>([
  [
    'a start beyond the end takes the end along',
    ['2026-03-05T14:30', '2026-03-08T14:30'],
    'selectStartDate',
    '2026-03-12',
    ['2026-03-12T14:30', '2026-03-15T14:30'],
  ],
  [
    'across a clock change too',
    ['2026-03-20T14:30', '2026-03-21T10:00'],
    'selectStartDate',
    '2026-03-29',
    ['2026-03-29T14:30', '2026-03-30T10:00'],
  ],
  [
    'an earlier start leaves the end',
    ['2026-03-05T14:30', '2026-03-08T14:30'],
    'selectStartDate',
    '2026-03-08',
    ['2026-03-08T14:30', '2026-03-08T14:30'],
  ],
  [
    'an appointment goes to the earlier day as a whole',
    ['2026-03-05T21:30', '2026-03-06T00:30'],
    'selectStartDate',
    '2026-03-04',
    ['2026-03-04T21:30', '2026-03-05T00:30'],
  ],
  [
    'an end may lie before the start',
    ['2026-03-05T14:30', '2026-03-08T16:00'],
    'selectEndDate',
    '2026-03-01',
    ['2026-03-05T14:30', '2026-03-01T16:00'],
  ],
  ['a new date has the time of now', [null, null], 'selectStartDate', '2026-03-12', ['2026-03-12T09:15', null]],
  [
    'a new start behind its end moves it',
    [null, '2026-03-08T16:00'],
    'selectStartDate',
    '2026-03-12',
    ['2026-03-12T09:15', '2026-03-12T16:00'],
  ],
])('%s', (_, [start, end], mode, picked, expected) => {
  const { startDate, endDate } = pickDay(
    { startDate: start ? at(start) : null, endDate: end ? at(end) : null },
    day(picked),
    mode,
    now,
  )
  expect([write(startDate), write(endDate)]).toEqual(expected)
})

test('a range that is drawn keeps the times, and gives new dates their first moment', () => {
  const { startDate, endDate } = pickDays(
    { startDate: at('2026-01-01T14:30'), endDate: null },
    [day('2026-03-14'), day('2026-03-20')],
    'Europe/Berlin',
  )
  expect([write(startDate), write(endDate)]).toEqual(['2026-03-14T14:30', '2026-03-20T00:00'])
})

test.each<[RangeSelectionMode, string | null, string[] | null]>([
  ['selectEndDate', null, ['2026-03-05', '2026-03-08']],
  ['selectEndDate', '2026-03-12', ['2026-03-05', '2026-03-12']],
  ['selectEndDate', '2026-03-06', ['2026-03-05', '2026-03-08']],
  ['selectStartDate', '2026-03-02', ['2026-03-02', '2026-03-08']],
  ['selectStartDate', '2026-03-06', ['2026-03-05', '2026-03-08']],
])('with %s and the pointer at %s the range covers %o', (mode, hovered, expected) => {
  const covered = findCoveredDays(
    { startDate: at('2026-03-05T14:30'), endDate: at('2026-03-08T14:30') },
    mode,
    hovered ? day(hovered) : null,
  )
  expect(covered?.map(String) ?? null).toEqual(expected)
})

test('years stand in dozens', () => {
  expect([2024, 2030].map(year => [yearsAround(year)[0], yearsAround(year)[11]])).toEqual([
    [2016, 2027],
    [2028, 2039],
  ])
})
