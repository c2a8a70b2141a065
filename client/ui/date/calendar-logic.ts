/**
 * The days of a month, and what choosing one does to a date or a range of dates.
 * Dates keep their time of day, whatever day they move to. Reads no clock and no screen.
 */
import { getLanguage } from '#client/core'
import type { StartOfTheWeek } from '#shared/formats/dates'

export type DateTime = Temporal.ZonedDateTime
/** Which end of a range the next click sets. */
export type RangeSelectionMode = 'selectStartDate' | 'selectEndDate'

export interface DateLimits {
  minDate?: Temporal.PlainDate | DateTime
  maxDate?: Temporal.PlainDate | DateTime
}

const dayOf = (date: Temporal.PlainDate | DateTime): Temporal.PlainDate => Temporal.PlainDate.from(date)
const isBefore = (one: Temporal.PlainDate, other: Temporal.PlainDate): boolean =>
  Temporal.PlainDate.compare(one, other) < 0

/** The limits themselves can be chosen, whatever their time of day. */
export const isWithin = (day: Temporal.PlainDate, { minDate, maxDate }: DateLimits): boolean =>
  !(minDate && isBefore(day, dayOf(minDate))) && !(maxDate && isBefore(dayOf(maxDate), day))

export interface Week {
  number: number
  days: readonly Temporal.PlainDate[]
}

/** Whole weeks from the first day of the month to its last one. */
export function weeksOf(month: Temporal.PlainYearMonth, { isoWeekday }: StartOfTheWeek): Week[] {
  const first = month.toPlainDate({ day: 1 })
  const start = first.subtract({ days: (first.dayOfWeek - isoWeekday + 7) % 7 })
  const length = Math.ceil((start.until(first).days + month.daysInMonth) / 7)
  return Array.from({ length }, (_, week) => {
    const days = Array.from({ length: 7 }, (_, day) => start.add({ days: 7 * week + day }))
    return { number: weekNumber(days[0] as Temporal.PlainDate, isoWeekday), days }
  })
}

/** Their readers count from the week with the first of January, unless theirs begin on Monday. */
const countingFromNewYear = ['en', 'ja']
/** A week has the number of its Monday, so that colleagues read the same one, on whichever day their own weeks begin. */
export function weekNumber(first: Temporal.PlainDate, isoWeekday: number): number {
  if (isoWeekday !== 1 && countingFromNewYear.includes(getLanguage()))
    return Math.ceil(first.add({ days: 6 }).dayOfYear / 7)
  return first.add({ days: (8 - isoWeekday) % 7 }).weekOfYear ?? 0
}

/** Twelve, as they stand together on a page. */
export const yearsAround = (year: number): number[] =>
  Array.from({ length: 12 }, (_, index) => year - (year % 12) + index)

export const moveTo = (date: DateTime, { year, month, day }: Temporal.PlainDate): DateTime =>
  date.with({ year, month, day })

export interface ChosenDates {
  startDate: DateTime | null
  endDate: DateTime | null
}
export type DaySpan = readonly [first: Temporal.PlainDate, last: Temporal.PlainDate]

/** What the range covers, or would cover after a click on the day below the pointer. */
export function findCoveredDays(
  { startDate, endDate }: ChosenDates,
  mode: RangeSelectionMode,
  hovered: Temporal.PlainDate | null,
): DaySpan | null {
  let [first, last] = [startDate && dayOf(startDate), endDate && dayOf(endDate)]
  if (hovered && mode === 'selectEndDate' && (!last || isBefore(last, hovered))) last = hovered
  if (hovered && mode === 'selectStartDate' && (!first || isBefore(hovered, first))) first = hovered
  return first && last && !isBefore(last, first) ? [first, last] : null
}

/** Such as a shift, also one that ends after midnight. Whole days are none. */
export function isAppointment(start: DateTime, end: DateTime): boolean {
  const hours = start.toPlainDateTime().until(end.toPlainDateTime()).total('hours')
  return hours > 0 && hours < 24
}

/**
 * A start behind the end takes the end along, so that the range keeps its length, and so does an appointment that goes to
 * another day. An end before the start is left to be mended.
 */
export function pickDay(
  { startDate, endDate }: ChosenDates,
  day: Temporal.PlainDate,
  mode: RangeSelectionMode,
  now: DateTime,
): ChosenDates {
  if (mode === 'selectEndDate') return { startDate, endDate: moveTo(endDate ?? now, day) }
  const moved = moveTo(startDate ?? now, day)
  const isMoved = startDate && endDate && isAppointment(startDate, endDate)
  if (!endDate || (!isMoved && Temporal.ZonedDateTime.compare(moved, endDate) <= 0))
    return { startDate: moved, endDate }
  const days = (startDate ?? endDate).toPlainDate().until(day).days
  return { startDate: moved, endDate: endDate.add({ days }) }
}

/** From one day to another, in either direction, as far as the limits allow. */
export function daysBetween(
  one: Temporal.PlainDate,
  other: Temporal.PlainDate,
  { minDate, maxDate }: DateLimits,
): DaySpan {
  const [first, last] = isBefore(other, one) ? [other, one] : [one, other]
  return [
    minDate && isBefore(first, dayOf(minDate)) ? dayOf(minDate) : first,
    maxDate && isBefore(dayOf(maxDate), last) ? dayOf(maxDate) : last,
  ]
}

/** A new date begins with its day. */
export function pickDays({ startDate, endDate }: ChosenDates, [first, last]: DaySpan, zone: string): ChosenDates {
  const move = (date: DateTime | null, day: Temporal.PlainDate) =>
    date ? moveTo(date, day) : day.toZonedDateTime(zone)
  return { startDate: move(startDate, first), endDate: move(endDate, last) }
}
