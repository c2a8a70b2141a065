/**
 * When a date of an entry begins and ends, and which days it covers.
 * A date without a time is a day of the calendar, not a moment: it begins when that day begins in `timezone`. So an
 * entry of today is today's wherever its reader is, as long as the question and the range that it is compared with name
 * the same zone.
 * Without a zone the device's own holds.
 */
import type { ListElement } from '#contract/lists'
import { validateParameters } from '../utils/validate'
import { addToDay, addToMoment, countUnits, findDurationUnit, isCalendarUnit, splitDurationString } from './durations'
import { dayAt, getZone, readMoment, type Zone } from './zones'

export interface DateOfEntry {
  listEntry: object
  listElement: Pick<ListElement, 'uuid'>
  timezone?: string | null
}

/** What a date field stores of an entry. */
export interface DateValue {
  date: string | null | undefined
  endDate: string | null | undefined
  duration: string | null | undefined
  hasTime: boolean | null | undefined
}
export function dateValueOf({ listEntry, listElement: { uuid } }: DateOfEntry): DateValue {
  const values = listEntry as Record<string, never>
  return {
    date: values[`${uuid}_date`],
    endDate: values[`${uuid}_endDate`],
    duration: values[`${uuid}_duration`],
    hasTime: values[`${uuid}_hasTime`],
  }
}

export const startOf = ({ date, hasTime }: DateValue, zone: Zone) => (date ? readMoment(date, zone, hasTime) : null)

/** The end that a duration gives. A day that lasts one day ends where it began. */
function endByDuration(start: number, { duration, hasTime }: DateValue, zone: Zone): number | null {
  const [number, unit] = splitDurationString(duration) ?? []
  if (number === undefined || unit === undefined) return null
  if (hasTime || !isCalendarUnit(unit)) return addToMoment(start, number, unit, zone)
  const behind = addToDay(dayAt(zone.wallClock(start)), number, unit)
  return behind === null ? null : zone.startOf(behind - 1)
}

export function endOf(value: DateValue, zone: Zone): number | null {
  const start = startOf(value, zone)
  if (start === null) return null
  const end = value.duration ? endByDuration(start, value, zone) : null
  return end ?? (value.endDate ? readMoment(value.endDate, zone, value.hasTime) : null) ?? start
}

/** Whether it is a date without a time. An entry without a date has neither. */
export function isAllDay(question: DateOfEntry): boolean {
  const { date, hasTime } = dateValueOf(question)
  return Boolean(date) && !hasTime
}

export const getStartDate = (question: DateOfEntry): number | null =>
  startOf(dateValueOf(question), getZone(question.timezone))

/** A duration decides before an end date; without both a date ends where it starts. */
export const getEndDate = (question: DateOfEntry): number | null =>
  endOf(dateValueOf(question), getZone(question.timezone))

const dateOfEntry = {
  listEntry: { type: 'object' },
  listElement: { type: 'object' },
  timezone: { type: ['string', 'null', 'absent'] },
} as const
const durationOfEntry = { ...dateOfEntry, unit: { type: 'string', default: 'ms' } } as const

/** Days are counted in the calendar: one whose midnight is skipped has 23 hours, and is a day like any other. */
function countDays(start: number, end: number, zone: Zone): number {
  return dayAt(zone.wallClock(end)) - dayAt(zone.wallClock(start))
}

/** Whole units from start to end. */
export function getDurationDiff(question: DateOfEntry & { unit?: string }): number {
  const { unit } = validateParameters(question, durationOfEntry)
  const zone = getZone(question.timezone)
  const value = dateValueOf(question)
  const start = startOf(value, zone)
  const end = endOf(value, zone)
  if (start === null || end === null) return 0
  const known = findDurationUnit(unit) ?? 'millisecond'
  if (!value.hasTime && known === 'day') return countDays(start, end, zone)
  if (!value.hasTime && known === 'week') return Math.trunc(countDays(start, end, zone) / 7)
  return countUnits(start, end, known, zone)
}

/** Counted from 1970, as they are lived in some zone. */
export interface DaySpan {
  firstDay: number
  lastDay: number
}
/**
 * The days of a calendar that something touches, whichever view shows them. An end at midnight doesn't touch the day that
 * begins there, and one that lies before its start counts for nothing.
 */
export function findTouchedDays(start: number, end: number, hasTime: boolean, zone: Zone): DaySpan {
  const firstDay = dayAt(zone.wallClock(start))
  return { firstDay, lastDay: Math.max(firstDay, dayAt(zone.wallClock(end - Number(hasTime)))) }
}

/** How many days of a calendar the date touches. */
export function getNumberOfSpanningDays(question: DateOfEntry): number {
  validateParameters(question, dateOfEntry)
  const zone = getZone(question.timezone)
  const value = dateValueOf(question)
  const start = startOf(value, zone)
  const end = endOf(value, zone)
  if (start === null || end === null) return 0
  const { firstDay, lastDay } = findTouchedDays(start, end, value.hasTime === true, zone)
  if (end < start && dayAt(zone.wallClock(end)) < firstDay) {
    console.warn(
      'getNumberOfSpanningDays: endDate is before startDate.',
      (question.listEntry as { uuid?: string }).uuid,
      question.listElement.uuid,
    )
    return 0
  }
  return lastDay - firstDay + 1
}

/** Null for an entry without a date. */
export function getDaysOfEntry(question: DateOfEntry): DaySpan | null {
  const zone = getZone(question.timezone)
  const value = dateValueOf(question)
  const start = startOf(value, zone)
  const end = endOf(value, zone)
  return start === null || end === null ? null : findTouchedDays(start, end, value.hasTime === true, zone)
}

/** The same as moments: the first ones of both days. */
export function getTimeSpanInDays(
  question: DateOfEntry,
): { start: Temporal.ZonedDateTime; end: Temporal.ZonedDateTime } | { start: null; end: null } {
  const days = getDaysOfEntry(question)
  if (!days) return { start: null, end: null }
  const zone = getZone(question.timezone)
  return { start: zone.dateTime(zone.startOf(days.firstDay)), end: zone.dateTime(zone.startOf(days.lastDay)) }
}
