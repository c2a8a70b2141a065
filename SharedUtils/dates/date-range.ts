/** The stretch of time that a date filter means. Filters hold many of them, so it is worked out without a calendar. */
import { dateTimeFilterModi } from '../constants/data-model/filters'
import { type StartOfTheWeek, startOfTheWeekValues } from '../formats/dates'
import { type DateInput, dayAt, dayLength, getZone, isInCalendar, readMoment, startOfWeek, type Zone } from './zones'

/** Moments. Both ends belong to it. Null: open on this side. */
export interface DateRange {
  from: number | null
  to: number | null
}

type Days = readonly [first: number, last: number]
const dayFromToday = (today: number, days: number): Days => [today + days, today + days]
const weekFromToday = (today: number, weeks: number, start: StartOfTheWeek): Days => {
  const first = startOfWeek(today, start) + 7 * weeks
  return [first, first + 6]
}
const monthFromToday = (today: number, months: number): Days => {
  const date = new Date(today * dayLength)
  const firstOf = (month: number) => dayAt(Date.UTC(date.getUTCFullYear(), month))
  const month = date.getUTCMonth() + months
  return [firstOf(month), firstOf(month + 1) - 1]
}
const yearFromToday = (today: number, years: number): Days => {
  const year = new Date(today * dayLength).getUTCFullYear() + years
  return [dayAt(Date.UTC(year, 0)), dayAt(Date.UTC(year + 1, 0)) - 1]
}

const { OVERDUE, UPCOMING, CUSTOM, EVERYTIME, EMPTY, FILLED, ...stretches } = dateTimeFilterModi
const daysOf: Record<
  (typeof stretches)[keyof typeof stretches],
  (today: number, startOfTheWeek: StartOfTheWeek) => Days
> = {
  [stretches.YESTERDAY]: today => dayFromToday(today, -1),
  [stretches.TODAY]: today => dayFromToday(today, 0),
  [stretches.TOMORROW]: today => dayFromToday(today, 1),
  [stretches.LAST_WEEK]: (today, start) => weekFromToday(today, -1, start),
  [stretches.THIS_WEEK]: (today, start) => weekFromToday(today, 0, start),
  [stretches.NEXT_WEEK]: (today, start) => weekFromToday(today, 1, start),
  [stretches.LAST_MONTH]: today => monthFromToday(today, -1),
  [stretches.THIS_MONTH]: today => monthFromToday(today, 0),
  [stretches.NEXT_MONTH]: today => monthFromToday(today, 1),
  [stretches.LAST_YEAR]: today => yearFromToday(today, -1),
  [stretches.THIS_YEAR]: today => yearFromToday(today, 0),
  [stretches.NEXT_YEAR]: today => yearFromToday(today, 1),
}
const isStretch = (modus: number): modus is keyof typeof daysOf => Object.hasOwn(daysOf, modus)

const clockWithOffset = /^(\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d(?:\.\d{1,9})?)?)[+-]\d\d:\d\d$/
/**
 * Reads an end of CUSTOM. With an offset it says what the clocks of its author showed, and is read off those of the reader:
 * who filters for March shows March to everybody. In UTC, with a "Z", it is one moment for all.
 */
export function readBound(bound: DateInput, zone: Zone): number | null {
  const [, clock] = (typeof bound === 'string' && clockWithOffset.exec(bound)) || []
  if (!clock) return readMoment(bound, zone)
  const shown = Date.parse(`${clock}Z`)
  return isInCalendar(shown) ? zone.momentAt(shown) : null
}

interface DateRangeQuestion {
  /** One of `dateTimeFilterModi`. */
  dateFilterType: number
  timezone?: string | null
  startOfTheWeek?: StartOfTheWeek
  /** The bounds of CUSTOM. A day is its first moment, also as the upper bound. What is no date leaves its side open. */
  dateFrom?: DateInput | null
  dateTo?: DateInput | null
  now?: number
}
/** Null for a mode that doesn't exist. */
export function buildDateRange({
  dateFilterType: modus,
  timezone,
  startOfTheWeek = startOfTheWeekValues.MONDAY,
  dateFrom,
  dateTo,
  now = Date.now(),
}: DateRangeQuestion): DateRange | null {
  if (modus === EVERYTIME || modus === EMPTY || modus === FILLED) return { from: null, to: null }
  const zone = getZone(timezone)
  if (modus === CUSTOM)
    return { from: dateFrom ? readBound(dateFrom, zone) : null, to: dateTo ? readBound(dateTo, zone) : null }

  const today = dayAt(zone.wallClock(now))
  const endOf = (day: number) => zone.startOf(day + 1) - 1
  if (modus === OVERDUE) return { from: null, to: endOf(today - 1) }
  if (modus === UPCOMING) return { from: endOf(today), to: null }
  if (isStretch(modus)) {
    const [first, last] = daysOf[modus](today, startOfTheWeek)
    return { from: zone.startOf(first), to: endOf(last) }
  }
  console.error('Unsupported date filter type', modus)
  return null
}
