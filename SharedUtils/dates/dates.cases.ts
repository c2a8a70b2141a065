/**
 * What dates mean, whoever asks: the server, a browser, a device in any zone.
 * Moments are written with the offset that the clocks there have.
 */
import { dateTimeFilterModi } from '../constants/data-model/filters'
import { type StartOfTheWeek, startOfTheWeekValues } from '../formats/dates'
import { buildDateRange } from './date-range'
import { getDurationDiff, getEndDate, getNumberOfSpanningDays, getStartDate, getTimeSpanInDays } from './entry-dates'

/**
 * One question about dates with its answer. It depends on no test framework, so different runners
 * can go through the same list.
 */
export interface DateCase {
  /**
   * Tells the cases apart in a report, so it carries the input where cases come from a table.
   */
  name: string
  /**
   * Calls the functions under test. Nothing is worked out while the tables are built, so a runner
   * can set up its zone or its mocks first.
   */
  found(): unknown
  /**
   * Has the same shape as what `found` returns. It may be a getter, as in `deviceCases`, so it
   * should be read when the case runs.
   */
  expected: unknown
}

/**
 * Its uuid is the prefix of the keys that `entry` writes, so both have to go into the same
 * question.
 */
const element = { uuid: '5f0c-1' }
/**
 * A date as the tables write it, before its keys get the prefix of the element.
 */
interface Value {
  date: string
  endDate?: string
  duration?: string
  hasTime?: boolean
}
/**
 * Builds a list entry with one prefixed key per member: a date alone becomes '5f0c-1_hasTime':
 * false and '5f0c-1_date'. The value is spread last, so its own `hasTime` wins over the default.
 */
const entry = (value: Value) =>
  Object.fromEntries(
    Object.entries({ hasTime: false, ...value }).map(([key, each]) => [`${element.uuid}_${key}`, each]),
  )

/**
 * The clocks of these three zones change on different days, and Sydney's go forward in October and
 * back in April, against the other two.
 */
const berlin = 'Europe/Berlin'
const newYork = 'America/New_York'
const sydney = 'Australia/Sydney'

// biome-ignore format: a table
const values: [name: string, timezone: string, value: Value, start: string | null, end: string | null, days: number][] = [
  ['one day', berlin, { date: '2024-05-10', duration: '1 day' }, '2024-05-10T00:00+02:00', '2024-05-10T00:00+02:00', 1],
  ['one week', newYork, { date: '2024-05-10', duration: '1 week' }, '2024-05-10T00:00-04:00', '2024-05-16T00:00-04:00', 7],
  ['one month from the 31st', sydney, { date: '2023-01-31', duration: '1 month' }, '2023-01-31T00:00+11:00', '2023-02-27T00:00+11:00', 28],
  ['one month from the 31st of a leap year', berlin, { date: '2024-01-31', duration: '1 month' }, '2024-01-31T00:00+01:00', '2024-02-28T00:00+01:00', 29],
  ['days until an end', sydney, { date: '2024-05-10', endDate: '2024-05-12' }, '2024-05-10T00:00+10:00', '2024-05-12T00:00+10:00', 3],
  ['a duration before an end', berlin, { date: '2024-05-10', endDate: '2024-05-12', duration: '2 days' }, '2024-05-10T00:00+02:00', '2024-05-11T00:00+02:00', 2],
  ['an unreadable duration', berlin, { date: '2024-05-10', endDate: '2024-05-12', duration: 'long' }, '2024-05-10T00:00+02:00', '2024-05-12T00:00+02:00', 3],
  ['a duration past all calendars', berlin, { date: '2024-05-10', duration: '999999999999 years' }, '2024-05-10T00:00+02:00', '2024-05-10T00:00+02:00', 1],
  ['a day that was sent as a moment', berlin, { date: '2024-05-09T22:00:00.000Z', duration: '2 days' }, '2024-05-10T00:00+02:00', '2024-05-11T00:00+02:00', 2],
  ['days that never end', berlin, { date: '9999-12-01', endDate: '9999-12-31' }, '9999-12-01T00:00+01:00', '9999-12-31T00:00+01:00', 31],
  ['a year of two digits', 'UTC', { date: '0050-03-14' }, '0050-03-14T00:00+00:00', '0050-03-14T00:00+00:00', 1],
  ['no date at all', berlin, { date: 'soon' }, null, null, 0],

  ['hours', newYork, { date: '2024-05-10T13:00:00.000Z', duration: '2 hours', hasTime: true }, '2024-05-10T09:00-04:00', '2024-05-10T11:00-04:00', 1],
  ['up to midnight', berlin, { date: '2024-05-13T08:00:00.000Z', endDate: '2024-05-13T22:00:00.000Z', hasTime: true }, '2024-05-13T10:00+02:00', '2024-05-14T00:00+02:00', 1],
  ['an end before the start', berlin, { date: '2024-05-13T08:00:00.000Z', duration: '-2 days', hasTime: true }, '2024-05-13T10:00+02:00', '2024-05-11T10:00+02:00', 0],

  ['clocks forward, Berlin', berlin, { date: '2024-03-31', duration: '2 days' }, '2024-03-31T00:00+01:00', '2024-04-01T00:00+02:00', 2],
  ['clocks back, Berlin', berlin, { date: '2024-10-27', duration: '2 days' }, '2024-10-27T00:00+02:00', '2024-10-28T00:00+01:00', 2],
  ['clocks forward, New York', newYork, { date: '2024-03-10', duration: '2 days' }, '2024-03-10T00:00-05:00', '2024-03-11T00:00-04:00', 2],
  ['clocks back, New York', newYork, { date: '2024-11-03', duration: '2 days' }, '2024-11-03T00:00-04:00', '2024-11-04T00:00-05:00', 2],
  ['clocks forward, Sydney', sydney, { date: '2024-10-06', duration: '2 days' }, '2024-10-06T00:00+10:00', '2024-10-07T00:00+11:00', 2],
  ['clocks back, Sydney', sydney, { date: '2024-04-07', duration: '2 days' }, '2024-04-07T00:00+11:00', '2024-04-08T00:00+10:00', 2],
  ['clocks forward at midnight', 'Africa/Cairo', { date: '2024-04-26', duration: '2 days' }, '2024-04-26T01:00+03:00', '2024-04-27T00:00+03:00', 2],
  ['a day later by the clock', newYork, { date: '2024-03-09T14:00:00.000Z', duration: '1 day', hasTime: true }, '2024-03-09T09:00-05:00', '2024-03-10T09:00-04:00', 2],
  ['24 hours later', newYork, { date: '2024-03-09T14:00:00.000Z', duration: '24 hours', hasTime: true }, '2024-03-09T09:00-05:00', '2024-03-10T10:00-04:00', 2],
  ['to a time that is skipped', berlin, { date: '2024-03-30T01:30:00.000Z', duration: '1 day', hasTime: true }, '2024-03-30T02:30+01:00', '2024-03-31T03:30+02:00', 2],
  ['to a time that comes twice', newYork, { date: '2024-11-02T05:30:00.000Z', duration: '1 day', hasTime: true }, '2024-11-02T01:30-04:00', '2024-11-03T01:30-04:00', 2],
]

/**
 * Turns a reading with its offset into milliseconds, so cases compare moments and not spellings:
 * '2024-05-10T00:00+02:00' equals 22:00Z on 9 May. Null stays null, for a missing date or an open
 * side.
 */
const moment = (text: string | null) => text && Date.parse(text)
/**
 * Without a time, the expected end is the first moment of the last day, not the end of that day:
 * one week from 10 May ends at the start of 16 May and spans 7 days. With a time it is the very
 * moment, so 09:00 and 2 hours give 11:00. An end at midnight doesn't count the day that begins
 * there, and an end before its start spans 0 days.
 */
const valueCases = values.map(([name, timezone, value, start, end, days]): DateCase => {
  // All three functions get the same question, so start, end and number of days have to agree with
  // each other.
  const question = { listEntry: entry(value), listElement: element, timezone }
  return {
    name,
    // The order has to match `expected`: start, end, days.
    found: () => [getStartDate(question), getEndDate(question), getNumberOfSpanningDays(question)],
    expected: [moment(start), moment(end), days],
  }
})

const { MONDAY, SATURDAY, SUNDAY } = startOfTheWeekValues
/**
 * 15 May 2024. Its week begins on 13 May when weeks start on Monday, on 12 May with Sunday and on
 * 11 May with Saturday.
 */
const wednesday = '2024-05-15T12:00+02:00'
// biome-ignore format: a table
const ranges: [modus: keyof typeof dateTimeFilterModi, now: string, timezone: string, start: StartOfTheWeek, from: string | null, to: string | null][] = [
  ['THIS_WEEK', wednesday, berlin, MONDAY, '2024-05-13T00:00+02:00', '2024-05-19T23:59:59.999+02:00'],
  ['THIS_WEEK', wednesday, berlin, SUNDAY, '2024-05-12T00:00+02:00', '2024-05-18T23:59:59.999+02:00'],
  ['NEXT_WEEK', wednesday, berlin, SUNDAY, '2024-05-19T00:00+02:00', '2024-05-25T23:59:59.999+02:00'],
  ['THIS_WEEK', wednesday, berlin, SATURDAY, '2024-05-11T00:00+02:00', '2024-05-17T23:59:59.999+02:00'],
  ['LAST_WEEK', '2024-05-13T00:00+02:00', berlin, MONDAY, '2024-05-06T00:00+02:00', '2024-05-12T23:59:59.999+02:00'],
  ['NEXT_MONTH', '2024-01-31T12:00-05:00', newYork, MONDAY, '2024-02-01T00:00-05:00', '2024-02-29T23:59:59.999-05:00'],
  ['LAST_MONTH', '2024-01-31T12:00-05:00', newYork, MONDAY, '2023-12-01T00:00-05:00', '2023-12-31T23:59:59.999-05:00'],
  ['NEXT_YEAR', '2024-02-29T12:00+11:00', sydney, MONDAY, '2025-01-01T00:00+11:00', '2025-12-31T23:59:59.999+11:00'],
  ['OVERDUE', '2024-05-15T01:00+10:00', sydney, MONDAY, null, '2024-05-14T23:59:59.999+10:00'],
  ['UPCOMING', '2024-05-15T23:00-04:00', newYork, MONDAY, '2024-05-15T23:59:59.999-04:00', null],
  ['FILLED', wednesday, berlin, MONDAY, null, null],
  ['TODAY', '2024-03-31T12:00+02:00', berlin, MONDAY, '2024-03-31T00:00+01:00', '2024-03-31T23:59:59.999+02:00'],
  ['TODAY', '2024-11-03T12:00-05:00', newYork, MONDAY, '2024-11-03T00:00-04:00', '2024-11-03T23:59:59.999-05:00'],
  ['TOMORROW', '2024-10-05T23:59+10:00', sydney, MONDAY, '2024-10-06T00:00+10:00', '2024-10-06T23:59:59.999+11:00'],
]
/**
 * Each row fixes its own `now`, so results don't depend on the day of the run. Upper bounds are
 * the last millisecond of a day, since both ends belong to a range. Days keep their real length:
 * today in Berlin on 31 March 2024 runs from +01:00 to +02:00 and has 23 hours, and in New York on
 * 3 November it has 25.
 */
const rangeCases = ranges.map(
  ([modus, now, timezone, startOfTheWeek, from, to]): DateCase => ({
    name: `${modus} on ${now}, weeks from ${startOfTheWeek.id}`,
    // UPCOMING begins with the last millisecond of today, and OVERDUE ends with the last
    // millisecond of yesterday.
    found() {
      const range = buildDateRange({
        dateFilterType: dateTimeFilterModi[modus],
        timezone,
        startOfTheWeek,
        now: Date.parse(now),
      })
      // Turns undefined into null, so that the pair has the form of the expected one.
      return [range?.from ?? null, range?.to ?? null]
    },
    expected: [moment(from), moment(to)],
  }),
)

/** One moment, three days: wherever the device is, "today" means the day of the person who asks. */
const todayCases = [
  [berlin, '2024-05-15'],
  [newYork, '2024-05-14'],
  [sydney, '2024-05-15'],
].map(
  ([timezone, today]): DateCase => ({
    name: `today in ${timezone}`,
    // 01:00 in Berlin on 15 May is 19:00 on 14 May in New York and 09:00 on 15 May in Sydney. The
    // range for today is therefore a different one in each zone.
    found() {
      const range = buildDateRange({
        dateFilterType: dateTimeFilterModi.TODAY,
        timezone,
        now: Date.parse('2024-05-15T01:00+02:00'),
      })
      // Four neighbouring days are put to the range, and just the one that is today for the asker
      // may remain.
      return ['2024-05-13', '2024-05-14', '2024-05-15', '2024-05-16'].filter(date => {
        const question = { listEntry: entry({ date }), listElement: element, timezone }
        // Both ends count. The end of a one-day entry is the first moment of its day, which equals
        // `from` on the right day, so a strict comparison would drop it. Without a range,
        // Number(undefined) is NaN and no day passes.
        return (
          Number(getStartDate(question)) <= Number(range?.to) && Number(getEndDate(question)) >= Number(range?.from)
        )
      })
    },
    expected: [today],
  }),
)

/** Its first day has 23 hours. */
const shortDayCase: DateCase = {
  name: 'days from one that begins at one in the morning',
  // In Santiago 11 September 2022 begins at 01:00, so just 23 hours lie between the two starts of
  // day. Whole blocks of 24 hours would give 0, while the calendar gives 1.
  found() {
    const listEntry = entry({ date: '2022-09-11', endDate: '2022-09-12' })
    const question = { listEntry, listElement: element, timezone: 'America/Santiago' }
    return [getDurationDiff({ ...question, unit: 'day' }), getTimeSpanInDays(question).end?.toPlainDate().toString()]
  },
  expected: [1, '2022-09-12'],
}

/** Without a zone, days are the device's own. */
const deviceCases: DateCase[] = [
  '2024-03-31',
  '2024-10-27',
  '2024-10-06',
  '2024-04-07',
  '2024-03-10',
  '2024-11-03',
].map(date => ({
  name: `the device's ${date}`,
  // Leaves out `timezone` on purpose. Three days end at the start of the third, hence `day + 2` in
  // what is expected.
  found() {
    const { start, end } = getTimeSpanInDays({ listEntry: entry({ date, duration: '3 days' }), listElement: element })
    return [start?.epochMilliseconds, end?.epochMilliseconds]
  },
  // A getter, so that the local Date constructor uses the device's zone at the time of reading and
  // not at the time of loading.
  get expected() {
    // The text counts months from 1 and Date from 0, hence `month - 1` below. A day past the end
    // of a month runs on into the next: 31 March + 2 becomes 2 April.
    const [year, month, day] = date.split('-').map(Number) as [number, number, number]
    return [new Date(year, month - 1, day).getTime(), new Date(year, month - 1, day + 2).getTime()]
  },
}))

export const dateCases: readonly DateCase[] = [
  ...valueCases,
  ...rangeCases,
  ...todayCases,
  shortDayCase,
  ...deviceCases,
]
