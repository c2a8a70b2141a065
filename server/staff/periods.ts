/** Periods in UTC, by a number each: so it is plain which is how many later. */
import type { PeriodKey, PeriodUnit } from '#contract/staff'

const dayLength = 86_400_000
/** The first day of 1970 was a Thursday. */
const firstMonday = 3

/** A number that grows by one with each period. */
export function periodOf(date: string, unit: PeriodUnit): number {
  const day = Math.floor(Date.parse(`${date.slice(0, 10)}T00:00:00Z`) / dayLength)
  const [year = 0, month = 0] = date.split('-').map(Number)
  return { day, week: Math.floor((day + firstMonday) / 7), month: year * 12 + month - 1, year }[unit]
}

const writeDay = (day: number) => new Date(day * dayLength).toISOString().slice(0, 10)

/** The first day of a period. */
export function startOf(period: number, unit: PeriodUnit): string {
  if (unit === 'day') return writeDay(period)
  if (unit === 'week') return writeDay(period * 7 - firstMonday)
  const [year, month] = unit === 'year' ? [period, 0] : [Math.floor(period / 12), period % 12]
  return new Date(Date.UTC(year, month, 1)).toISOString().slice(0, 10)
}

/** A week belongs to the year of its Thursday. */
export function keyOf(period: number, unit: PeriodUnit): PeriodKey {
  const start = startOf(period, unit)
  if (unit === 'day') return start
  if (unit === 'month') return start.slice(0, 7)
  if (unit === 'year') return start.slice(0, 4)
  const thursday = Math.floor(Date.parse(start) / dayLength) + 3
  const year = writeDay(thursday).slice(0, 4)
  const week = Math.floor((thursday - Date.parse(`${year}-01-01`) / dayLength) / 7) + 1
  return `${year}-W${String(week).padStart(2, '0')}`
}
