/**
 * The columns of a timeline: days, weeks, months, quarters or years of the calendar. Days count from 1 January 1970, and
 * so do the columns of a unit. Pure arithmetic: a timeline asks for every bar in every frame.
 */
import type { DaySpan } from '#shared/dates/entry-dates'
import { dayLength, isInCalendar } from '#shared/dates/zones'

/** From the finest on. */
export const timeUnits = ['day', 'week', 'month', 'quarter', 'year'] as const
export type TimeUnit = (typeof timeUnits)[number]
export const isTimeUnit = (value: unknown): value is TimeUnit => (timeUnits as readonly unknown[]).includes(value)

/** The days that a column usually has. */
export const daysPerUnit: Readonly<Record<TimeUnit, number>> = { day: 1, week: 7, month: 30, quarter: 90, year: 365 }
const monthsPerUnit = { month: 1, quarter: 3, year: 12 } as const

/** From 1970, the day on which the first week begins that a user's calendar counts. */
const firstDayOfWeeks = (isoWeekday: number) => isoWeekday - 4

/** The column that holds a day. `isoWeekday`: with which the user's weeks begin. */
export function columnOfDay(day: number, unit: TimeUnit, isoWeekday: number): number {
  if (unit === 'day') return day
  if (unit === 'week') return Math.floor((day - firstDayOfWeeks(isoWeekday)) / 7)
  const date = new Date(day * dayLength)
  return Math.floor(((date.getUTCFullYear() - 1970) * 12 + date.getUTCMonth()) / monthsPerUnit[unit])
}

export function firstDayOfColumn(column: number, unit: TimeUnit, isoWeekday: number): number {
  if (unit === 'day') return column
  if (unit === 'week') return column * 7 + firstDayOfWeeks(isoWeekday)
  // By its months from 1970: a year below 100 would be taken for one of the last century.
  return new Date(0).setUTCMonth(column * monthsPerUnit[unit]) / dayLength
}

export const daysOfColumn = (column: number, unit: TimeUnit, isoWeekday: number): DaySpan => ({
  firstDay: firstDayOfColumn(column, unit, isoWeekday),
  lastDay: firstDayOfColumn(column + 1, unit, isoWeekday) - 1,
})

export const isDayInCalendar = (day: number): boolean => isInCalendar(day * dayLength)
