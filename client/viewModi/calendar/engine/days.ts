/** Weeks and months of a calendar, counted in days since 1970, and how people read them. Knows no zone and no clock. */
import { formatDay } from '#client/controls'
import { type TextKey, text } from '#client/core'
import { type IconName, weekNumber } from '#client/ui'
import type { DaySpan } from '#shared/dates/entry-dates'
import { dayAt, dayLength, startOfWeek, writeDay } from '#shared/dates/zones'
import type { StartOfTheWeek } from '#shared/formats/dates'

export const viewModes = [
  { id: 'day', name: 'CALENDAR.MODE.day', iconName: 'calendar-event' },
  { id: 'weekPlanner', name: 'CALENDAR.MODE.weekPlanner', iconName: 'layout-columns' },
  { id: 'week', name: 'CALENDAR.MODE.week', iconName: 'calendar-week' },
  { id: 'month', name: 'CALENDAR.MODE.month', iconName: 'calendar-month' },
] as const satisfies readonly { id: string; name: TextKey; iconName: IconName }[]
export type ViewModeId = (typeof viewModes)[number]['id']

/** Whatever a view has stored. */
export const readViewMode = (stored: unknown): ViewModeId =>
  viewModes.find(({ id }) => id === stored)?.id ?? 'weekPlanner'

export const plainDate = (day: number): Temporal.PlainDate => Temporal.PlainDate.from(writeDay(day))
export const dayOfDate = ({ year, month, day }: Temporal.PlainDate): number =>
  dayAt(
    Date.parse(`${String(year).padStart(4, '0')}-${String(month).padStart(2, '0')}-${String(day).padStart(2, '0')}`),
  )

const monthAt = (day: number, later = 0): number => {
  const date = new Date(day * dayLength)
  return Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + later, 1) / dayLength
}
export const startOfMonth = (day: number): number => monthAt(day)
export const startOfNextMonth = (day: number): number => monthAt(day, 1)

/** Whole months that hold all of these days. */
export function monthsOf({ firstDay, lastDay }: DaySpan): DaySpan[] {
  const months: DaySpan[] = []
  for (let first = startOfMonth(firstDay); first <= lastDay; first = startOfNextMonth(first))
    months.push({ firstDay: first, lastDay: startOfNextMonth(first) - 1 })
  return months
}

/** The first day of the period before or after the one that the day lies in. */
export function stepFrom(day: number, mode: ViewModeId, way: 1 | -1, start: StartOfTheWeek): number {
  if (mode === 'day') return day + way
  return mode === 'month' ? monthAt(day, way) : startOfWeek(day, start) + 7 * way
}

export const getDateText = (day: number, mode: ViewModeId, isShort = false): string => {
  const month = isShort ? 'short' : 'long'
  if (mode !== 'day') return formatDay(day, { month, year: 'numeric' })
  return formatDay(
    day,
    isShort ? { weekday: 'short', day: 'numeric', month } : { day: 'numeric', month, year: 'numeric' },
  )
}

export function getCalendarWeekText(day: number, mode: ViewModeId, start: StartOfTheWeek): string {
  const weekOf = (day: number) => weekNumber(plainDate(startOfWeek(day, start)), start.isoWeekday)
  const [first, last] = mode === 'month' ? [startOfMonth(day), startOfNextMonth(day) - 1] : [day, day]
  const fromWeek = weekOf(first)
  const toWeek = weekOf(last)
  return fromWeek === toWeek
    ? text('CALENDAR_WEEK_ABBREVIATION', { week: fromWeek })
    : text('CALENDAR_WEEK_RANGE_ABBREVIATION', { fromWeek, toWeek })
}

/** By YYYY-MM-DD. A day without entries is missing. */
export type DayCounts = Readonly<Record<string, { total: number; filteredTotal?: number }>>

/** How many entries a day has; under a filter, how many of them are left. */
export function getAggregationString(day: number, counts: DayCounts, isFiltered: boolean): string {
  const { total = 0, filteredTotal = 0 } = counts[writeDay(day)] ?? {}
  return isFiltered ? `${filteredTotal}/${total}` : String(total)
}
