import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { setTexts } from '#client/core'
import { type DateFormat, type StartOfTheWeek, startOfTheWeekValues } from '#shared/formats/dates'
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
import { readTypedDate, readTypedTime, splitTypedTime } from './read-date'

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

test.each<[string, DateFormat, string | undefined]>([
  ['13.05.2026', 'DD.MM.YYYY', '2026-05-13'],
  ['3/4/26', 'MM/DD/YYYY', '2026-03-04'],
  ['3/4/26', 'DD/MM/YYYY', '2026-04-03'],
  ['24.12.', 'DD.MM.YYYY', '2031-12-24'],
  ['12-24', 'YYYY-MM-DD', '2031-12-24'],
  ['30.9.', 'DD.MM.YYYY', '2031-09-30'],
  ['12.1.', 'DD.MM.YYYY', '2032-01-12'],
  ['12.1.31', 'DD.MM.YYYY', '2031-01-12'],
  ['13.12.63', 'DD.MM.YYYY', '1963-12-13'],
  ['2026-05-13', 'MM/DD/YYYY', '2026-05-13'],
  ['２０２６／５／１３', 'YYYY-MM-DD', '2026-05-13'],
  ['31.02.2026', 'DD.MM.YYYY', undefined],
  ['13', 'DD.MM.YYYY', undefined],
  ['4.2.20271', 'DD.MM.YYYY', undefined],
  ['12.1. 18 Uhr', 'DD.MM.YYYY', undefined],
  ['soon', 'DD.MM.YYYY', undefined],
])('"%s" in the format %s is %s', (typed, format, expected) =>
  expect(readTypedDate(typed, format, day('2031-11-20'), 'en')?.toString()).toBe(expected),
)

test.each([
  ['30.12.', '2031-01-04', '2030-12-30'],
  ['30.11.', '2031-01-04', '2031-11-30'],
  ['31.12.', '2031-02-01', '2031-12-31'],
  ['4.1.', '2030-12-30', '2031-01-04'],
  ['30.12.31', '2031-01-04', '2031-12-30'],
])('around the turn of the year "%s" means, on %s, %s', (typed, today, expected) =>
  expect(readTypedDate(typed, 'DD.MM.YYYY', day(today), 'de')?.toString()).toBe(expected),
)

// A Thursday.
test.each([
  ['tomorrow', 'en', '2026-03-06'],
  ['yesterday', 'en', '2026-03-04'],
  ['Fri', 'en', '2026-03-06'],
  ["aujourd'hui", 'fr', '2026-03-05'],
  ['thursday', 'en', '2026-03-12'],
  ['Übermorgen', 'de', '2026-03-07'],
  ['mo', 'de', '2026-03-09'],
  ['明天', 'zh-Hant', '2026-03-06'],
  ['fried', 'en', undefined],
  ['8 Jan', 'en', '2026-01-08'],
  ['Sept 8, 2027', 'en', '2027-09-08'],
  ['8 May 27', 'en', '2027-05-08'],
  ['3. März', 'de', '2026-03-03'],
  ['31 Feb', 'en', undefined],
  ['Do 7.1.', 'de', '2026-01-07'],
  ['7/1 noon 26', 'en', undefined],
  ['Jan 7 9.30', 'en', undefined],
  ['7/1 vers 9', 'fr', undefined],
  ['2027年5月13日', 'ja', '2027-05-13'],
  ['2027. 5. 13. (목)', 'ko', '2027-05-13'],
  ['116/1/20', 'zh', '2027-01-20'],
  ['8.1.202', 'de', undefined],
  ['8 января', 'ru', '2026-01-08'],
  ['Friday, 8th January', 'en', '2026-01-08'],
  ['8 de enero de 2027', 'es', '2027-01-08'],
  ['1er janvier', 'fr', '2026-01-01'],
  ['7.1. 9', 'de', undefined],
  ['7. 1. 27', 'de', '2027-01-07'],
])('the day "%s" is %s: %s', (typed, language, expected) =>
  expect(readTypedDate(typed, 'DD.MM.YYYY', day('2026-03-05'), language)?.toString()).toBe(expected),
)

test.each([
  ['14:30', 14, 30],
  ['9', 9, 0],
  ['1430', 14, 30],
  ['2:30 PM', 14, 30],
  ['12 am', 0, 0],
  ['12:05pm', 12, 5],
  ['29:10', undefined, undefined],
  ['오후 2:30', 14, 30],
  ['午前0時15分', 0, 15],
  ['下午2點', 14, 0],
  ['18 Uhr', 18, 0],
  ['18h30', 18, 30],
  ['12:75', undefined, undefined],
  ['13 pm', undefined, undefined],
  ['noon', undefined, undefined],
])('the time "%s" is %s:%s', (typed, hour, minute) =>
  expect(readTypedTime(typed)).toEqual(hour === undefined ? undefined : { hour, minute }),
)

test.each([
  ['30.12. 8:00', '30.12.', '8:00'],
  ['12/30/2026, 2:30 PM', '12/30/2026', '14:30'],
  ['morgen 9:10 Uhr', 'morgen', '9:10'],
  ['Di 12.1. 18 Uhr', 'Di 12.1.', '18:00'],
  ['12.1. um 18.30 Uhr', '12.1.', '18:30'],
  ['12.1. ab 18', '12.1.', '18:00'],
  ['12/30 6pm', '12/30', '18:00'],
  ['8 Jan 2027 at 9 am', '8 Jan 2027', '9:00'],
  ['12/1 à 18h', '12/1', '18:00'],
  ['7 Jan 9.30am', '7 Jan', '9:30'],
  ['Jan 7 9.30', 'Jan 7', '9:30'],
  ['7/1 ore 9', '7/1', '9:00'],
  ['7.1. 18.30', '7.1.', '18:30'],
  ['Fri 30.12', 'Fri 30.12', undefined],
  ['12.1. 18', '12.1. 18', undefined],
  ['12.1. 18 - 20 Uhr', '12.1. 18 - 20 Uhr', undefined],
  ['3. 12.26', '3. 12.26', undefined],
  ['30.12. 8:75', '30.12. 8:75', undefined],
])('"%s" is the day "%s" at %s', (typed, day, time) => {
  const found = splitTypedTime(typed)
  expect([found.day, found.time && `${found.time.hour}:${String(found.time.minute).padStart(2, '0')}`]).toEqual([
    day,
    time,
  ])
})
