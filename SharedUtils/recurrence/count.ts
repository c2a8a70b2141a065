/**
 * Counts the days of a series without going through them, so that a daily rule of ten years ago costs no more than one
 * of today.
 * Days are numbers, since 1970, as the clocks of the rule's zone show them.
 */
import { recurrence } from '../constants/data-model/recurrence'
import { dayLength } from '../dates/zones'
import type { RecurrenceRule } from './rule'

type Pattern = Pick<RecurrenceRule, 'frequency' | 'interval' | 'byDay' | 'byMonthDay'>

const weekdays = Object.values(recurrence.weekdays)
/** From Monday, 0. The first of January 1970 was a Thursday. */
export const weekdayOf = (day: number) => (((day + 3) % 7) + 7) % 7

/** How many of the days `first`, `first + step` and so on lie before a day. */
const countSteps = (first: number, step: number, end: number) => Math.max(0, Math.ceil((end - first) / step))

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)

/**
 * How many days of a series that begins at `first` lie before `end`. Undefined for the rare patterns that only the
 * whole standard explains.
 */
export function countDaysBefore(pattern: Pattern, first: number, end: number): number | undefined {
  const { frequency, interval } = pattern
  const byDay = [...new Set((pattern.byDay ?? []).map(({ weekday }) => weekdays.indexOf(weekday)))]
  const hasMonthDays = Boolean(pattern.byMonthDay?.length)
  if (end <= first) return 0
  if (frequency === 'monthly') return countInMonths(pattern, first, end)
  if (hasMonthDays || (frequency === 'yearly' && byDay.length)) return undefined
  if (frequency === 'yearly') return countYears(first, interval, end)

  // Every weekday of such a series is a series of its own, which comes back after seven intervals, or one of weeks.
  if (frequency === 'daily') {
    const firsts = byDay.length
      ? weekdays.map((_, step) => first + step * interval).filter(day => byDay.includes(weekdayOf(day)))
      : [first]
    return sum(firsts.map(day => countSteps(day, byDay.length ? 7 * interval : interval, end)))
  }
  const monday = first - weekdayOf(first)
  const firsts = (byDay.length ? byDay : [weekdayOf(first)]).map(weekday =>
    monday + weekday < first ? monday + weekday + 7 * interval : monday + weekday,
  )
  return sum(firsts.map(day => countSteps(day, 7 * interval, end)))
}

const firstOfMonth = (month: number) => Date.UTC(Math.floor(month / 12), month % 12) / dayLength
const monthOf = (day: number) => {
  const date = new Date(day * dayLength)
  return date.getUTCFullYear() * 12 + date.getUTCMonth()
}

/** The days of one month, from 0. */
function daysInMonth({ byDay, byMonthDay }: Pattern, firstDay: number, length: number, dayOfStart: number): number[] {
  const isMeant = ({ weekday, nth }: NonNullable<Pattern['byDay']>[number], day: number) => {
    if (weekdayOf(firstDay + day) !== weekdays.indexOf(weekday)) return false
    return !nth || nth === (nth > 0 ? Math.floor(day / 7) + 1 : -Math.floor((length - 1 - day) / 7) - 1)
  }
  const isThere = (day: number) => day >= 0 && day < length
  const listed = byMonthDay?.length
    ? byMonthDay.map(day => (day > 0 ? day - 1 : length + day)).filter(isThere)
    : undefined
  if (!byDay?.length) return listed ?? [dayOfStart].filter(isThere)
  return (listed ?? Array.from({ length }, (_, day) => day)).filter(day => byDay.some(meant => isMeant(meant, day)))
}

/** Month by month, because they differ: a hundred and twenty small steps for ten years. */
function countInMonths(pattern: Pattern, first: number, end: number): number {
  const start = monthOf(first)
  const dayOfStart = first - firstOfMonth(start)
  let count = 0
  for (let month = start; firstOfMonth(month) < end; month += pattern.interval) {
    const firstDay = firstOfMonth(month)
    const days = daysInMonth(pattern, firstDay, firstOfMonth(month + 1) - firstDay, dayOfStart)
    for (const day of new Set(days)) if (firstDay + day >= first && firstDay + day < end) count++
  }
  return count
}

/** Only a series that begins on the 29th of February leaves years out. */
function countYears(first: number, interval: number, end: number): number {
  const start = monthOf(first)
  const dayOfStart = first - firstOfMonth(start)
  let count = 0
  for (let month = start; firstOfMonth(month) + dayOfStart < end; month += 12 * interval) {
    if (firstOfMonth(month) + dayOfStart < firstOfMonth(month + 1)) count++
  }
  return count
}
