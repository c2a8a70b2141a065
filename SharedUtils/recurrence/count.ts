/**
 * Counts the days of a series without going through them, so that a daily rule of ten years ago costs no more than one
 * of today.
 * Days are numbers, since 1970, as the clocks of the rule's zone show them.
 */
import { memoize } from 'es-toolkit'
import { recurrence } from '../constants/data-model/recurrence'
import { dayLength, isoWeekdayOf } from '../dates/zones'
import type { RecurrenceRule } from './rule'

type Pattern = Pick<RecurrenceRule, 'frequency' | 'interval' | 'byDay' | 'byMonthDay'>

const weekdays = Object.values(recurrence.weekdays)
/** From Monday, 0. */
export const weekdayOf = (day: number) => isoWeekdayOf(day) - 1

/** How many of the days `first`, `first + step` and so on lie before a day. */
const countSteps = (first: number, step: number, end: number) => Math.max(0, Math.ceil((end - first) / step))

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)

/** Days and weeks go on evenly, unless they depend on the month. */
const isEven = ({ frequency, byMonthDay }: Pattern) =>
  !byMonthDay?.length && (frequency === 'daily' || frequency === 'weekly')

function countEvenly({ frequency, interval, byDay: meant }: Pattern, first: number, end: number): number {
  const byDay = [...new Set((meant ?? []).map(({ weekday }) => weekdays.indexOf(weekday)))]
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

/** A month, or a year, whose days are counted from 0. */
interface Period {
  firstWeekday: number
  monthLengths: readonly number[]
}

const isThere = (day: number, length: number) => day >= 0 && day < length

function findMonthDays(byMonthDay: readonly number[], { monthLengths }: Period): number[] {
  let before = 0
  return monthLengths.flatMap(length => {
    const days = byMonthDay.map(day => (day > 0 ? day - 1 : length + day)).filter(day => isThere(day, length))
    const found = days.map(day => before + day)
    before += length
    return found
  })
}

function findDays({ frequency, byDay, byMonthDay }: Pattern, period: Period, dayOfStart: number): number[] {
  const length = sum(period.monthLengths)
  const hasPlaces = frequency === 'monthly' || frequency === 'yearly'
  const isMeant = ({ weekday, nth }: NonNullable<Pattern['byDay']>[number], day: number) => {
    if ((period.firstWeekday + day) % 7 !== weekdays.indexOf(weekday)) return false
    return !nth || !hasPlaces || nth === (nth > 0 ? Math.floor(day / 7) + 1 : -Math.floor((length - 1 - day) / 7) - 1)
  }
  const listed = byMonthDay?.length ? findMonthDays(byMonthDay, period) : undefined
  if (!byDay?.length) return [...new Set(listed ?? [dayOfStart].filter(day => isThere(day, length)))].sort(byNumber)
  const all = listed ?? Array.from({ length }, (_, day) => day)
  return [...new Set(all)].filter(day => byDay.some(meant => isMeant(meant, day))).sort(byNumber)
}
const byNumber = (one: number, other: number) => one - other

/**
 * Month by month, or year by year, because they differ: a hundred and twenty small steps for ten years. Those of the same
 * length that begin on the same weekday have the same days.
 */
function* walkPeriods(pattern: Pattern, first: number): Generator<{ begin: number; end: number; days: number[] }> {
  const { frequency, interval, byDay, byMonthDay } = pattern
  const isYears = frequency === 'yearly' && Boolean(byDay?.length || byMonthDay?.length)
  const monthsInPeriod = isYears ? 12 : 1
  const monthsBetween = { daily: 1, weekly: 1, monthly: interval, yearly: 12 * interval }[frequency]
  const start = Math.floor(monthOf(first) / monthsInPeriod) * monthsInPeriod
  const dayOfStart = first - firstOfMonth(start)
  const daysOf = memoize((key: number) => {
    const firstWeekday = key % 7
    const length = Math.floor(key / 7)
    const monthLengths = isYears ? [31, length - 337, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31] : [length]
    return findDays(pattern, { firstWeekday, monthLengths }, dayOfStart)
  })
  const monday = first - weekdayOf(first)
  const isInSeries = (day: number) =>
    frequency === 'daily' ? (day - first) % interval === 0 : Math.floor((day - monday) / 7) % interval === 0

  for (let month = start; ; month += monthsBetween) {
    const begin = firstOfMonth(month)
    const end = firstOfMonth(month + monthsInPeriod)
    const days = daysOf((end - begin) * 7 + weekdayOf(begin))
    const isWhole = begin >= first && (interval === 1 || frequency === 'monthly' || frequency === 'yearly')
    const isMeant = (day: number) =>
      begin + day >= first && (frequency === 'monthly' || frequency === 'yearly' || isInSeries(begin + day))
    yield { begin, end, days: isWhole ? days : days.filter(isMeant) }
  }
}

/** How many days of a series that begins at `first` lie before `end`. */
export function countDaysBefore(pattern: Pattern, first: number, end: number): number {
  if (end <= first) return 0
  if (isEven(pattern)) return countEvenly(pattern, first, end)
  let count = 0
  for (const period of walkPeriods(pattern, first)) {
    if (period.begin >= end) break
    count += period.end <= end ? period.days.length : period.days.filter(day => period.begin + day < end).length
  }
  return count
}

/** The day with this number, from 0, and all behind it up to the last one. */
export function* walkDaysFrom(pattern: Pattern, first: number, sequence: number, last: number): Generator<number> {
  if (!isEven(pattern)) {
    let before = 0
    for (const { begin, days } of walkPeriods(pattern, first)) {
      if (begin > last) return
      for (const day of days.slice(Math.max(0, sequence - before))) yield begin + day
      before += days.length
    }
  }
  for (let number = sequence; ; number++) {
    let [from, to] = [first, first + 1]
    while (countEvenly(pattern, first, to + 1) <= number) {
      if (to > last) return
      ;[from, to] = [to, to + 2 * (to - first)]
    }
    while (from < to) {
      const middle = (from + to) >> 1
      if (countEvenly(pattern, first, middle + 1) > number) to = middle
      else from = middle + 1
    }
    yield from
  }
}
