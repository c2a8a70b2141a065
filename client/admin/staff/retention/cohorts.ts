/** How the answer about retention is written and drawn. Periods come as keys, such as "2024-W09". */
import { getLanguage, getLocale, text } from '#client/core'
import type { PeriodUnit, RetentionRow } from '#contract/staff'
import { nameDurationUnit } from '#shared/dates/durations'
import { writeDay } from '../parts'

export type RetentionCell = RetentionRow['values'][number]

export interface Unit {
  unit: PeriodUnit
  translateId:
    | 'DATE_AND_TIME.DURATION_UNITS.DAYS'
    | 'DATE_AND_TIME.DURATION_UNITS.WEEKS'
    | 'DATE_AND_TIME.DURATION_UNITS.MONTHS'
    | 'DATE_AND_TIME.DURATION_UNITS.YEARS'
}
export const units: readonly [Unit, ...Unit[]] = [
  { unit: 'day', translateId: 'DATE_AND_TIME.DURATION_UNITS.DAYS' },
  { unit: 'week', translateId: 'DATE_AND_TIME.DURATION_UNITS.WEEKS' },
  { unit: 'month', translateId: 'DATE_AND_TIME.DURATION_UNITS.MONTHS' },
  { unit: 'year', translateId: 'DATE_AND_TIME.DURATION_UNITS.YEARS' },
]
export const formatPeriodUnit = ({ translateId }: Unit): string => {
  const name = text(translateId)
  return name.charAt(0).toUpperCase() + name.slice(1)
}

const dayLength = 86_400_000

/** The first day of a period, at midnight in UTC. */
function readPeriod(key: string): Date {
  const [, year, week] = /^(\d{4})-W(\d{2})$/.exec(key) ?? []
  if (!year) return new Date(`${key}${'-01-01'.slice(key.length - 4)}T00:00:00Z`)
  // The fourth of January always lies in the first week.
  const fourth = Date.UTC(Number(year), 0, 4)
  const monday = fourth - ((new Date(fourth).getUTCDay() + 6) % 7) * dayLength
  return new Date(monday + (Number(week) - 1) * 7 * dayLength)
}
const named = (key: string, options: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(getLocale(), { ...options, timeZone: 'UTC' }).format(readPeriod(key))

const endings: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' }
const ordinal = (number: number): string => {
  if (!getLanguage().startsWith('en')) return `${number}.`
  return `${number}${endings[new Intl.PluralRules('en', { type: 'ordinal' }).select(number)] ?? 'th'}`
}
const weekOf = (key: string) => ordinal(Number(key.slice(-2)))
const writeWeek = (key: string) => `${weekOf(key)} ${text('DATE_AND_TIME.DURATION_UNITS.WEEK')}`

export const getHeaderTitle = (offset: number, { unit }: Unit): string =>
  `+${offset} ${nameDurationUnit(unit, offset, getLanguage())}`
export const getRowTitle = (key: string, { unit }: Unit): string =>
  unit === 'day' ? named(key, { weekday: 'long' }) : key.slice(0, 4)
export const getRowSubTitle = (key: string, { unit }: Unit): string => {
  if (unit === 'day') return writeDay(readPeriod(key), 'UTC')
  if (unit === 'week') return writeWeek(key)
  return unit === 'month' ? named(key, { month: 'long' }) : ''
}
export const getValueTitle = (key: string, { unit }: Unit): string => {
  if (unit === 'day') return named(key, { weekday: 'short' })
  if (unit === 'week') return weekOf(key)
  return unit === 'month' ? named(key, { month: 'short' }) : key
}
export const formatPeriod = (key: string, { unit }: Unit): string => {
  if (unit === 'day') return `${named(key, { weekday: 'short' })}, ${writeDay(readPeriod(key), 'UTC')}`
  if (unit === 'week') return `${writeWeek(key)} ${key.slice(0, 4)}`
  return unit === 'month' ? `${named(key, { month: 'short' })} ${key.slice(0, 4)}` : key
}

export const shareOf = (count: number, total: number): number => (total ? count / total : 0)

/** Halves go up, as they are written: 1.005 is 1.01. */
const round = (value: number, precision: number): number =>
  Number(`${Math.round(Number(`${Number(value.toFixed(10))}e${precision}`))}e-${precision}`)
export function formatPercentage(count: number, total: number, precision = 0): string {
  const percent = round(shareOf(count, total) * 100, precision)
  return percent === 100 ? '100%' : `${percent.toFixed(precision)}%`
}

export function getExplanation(cell: RetentionCell, row: RetentionRow, unit: Unit): string {
  const offset = row.values.findIndex(({ date }) => date === cell.date)
  const date = formatPeriod(row.date, unit)
  if (offset === 0) return `${cell.count} users registered on ${date}`
  const share = formatPercentage(cell.count, row.total)
  return `${share} of users that registered on ${date} were still active ${offset} ${text(unit.translateId)} later.`
}

/** Of all rows that have a cell there. */
export const headerOf = (rows: readonly RetentionRow[]): { count: number; total: number }[] =>
  Array.from({ length: Math.max(0, ...rows.map(({ values }) => values.length)) }, (_, offset) => {
    const reaching = rows.filter(({ values }) => values.length > offset)
    return {
      count: reaching.reduce((sum, { values }) => sum + (values[offset]?.count ?? 0), 0),
      total: reaching.reduce((sum, { total }) => sum + total, 0),
    }
  })

export type CohortRange = readonly [smallest: number, largest: number]
export function rangeOf(rows: readonly RetentionRow[]): CohortRange {
  const shares = rows.flatMap(({ total, values }) => values.slice(1).map(({ count }) => shareOf(count, total)))
  return [Math.min(1, ...shares), Math.max(0, ...shares)]
}

const blue = (fraction: number, opacity = 1) => `hsla(211, 100%, ${20 + 60 * fraction}%, ${opacity})`
/** The largest share is the darkest. Its text is white as long as that reads better than black. */
export function getPercentageStyle(offset: number, share: number, [smallest, largest]: CohortRange) {
  if (offset === 0) return { background: '#222', isDeep: true }
  const fraction = smallest === largest ? 0 : (share - largest) / (smallest - largest)
  return { background: blue(fraction), isDeep: 20 + 60 * fraction <= 46 }
}

/** What the drawing library calls a data set, whose points have names of their own. */
interface Line {
  label: string
  borderColor: string
  backgroundColor: string
  data: { x: string; y: number; count: number }[]
}
const lineOf = (offset: number, length: number, unit: Unit): Line => ({
  label: `${formatPeriodUnit(unit)} ${offset}`,
  borderColor: blue(offset / length, 0.75),
  backgroundColor: blue(offset / length, 0.5),
  data: [],
})

/** The share that came back, over the last so many cohorts together. */
export function retentionLines(rows: readonly RetentionRow[], aggregation: number, unit: Unit): Line[] {
  const lines: Line[] = []
  if (!(aggregation > 0)) return lines
  for (const [index, row] of rows.entries()) {
    if (index < aggregation - 1) continue
    const window = rows.slice(index - aggregation + 1, index + 1)
    const total = window.reduce((sum, each) => sum + each.total, 0)
    for (const offset of row.values.keys()) {
      const count = window.reduce((sum, { values }) => sum + (values[offset]?.count ?? 0), 0)
      lines[offset] ??= lineOf(offset, row.values.length, unit)
      lines[offset].data.push({ x: formatPeriod(row.date, unit), y: round(shareOf(count, total) * 100, 0), count })
    }
  }
  return lines.slice(1)
}

/** The plain counts, each under the period in which people were there. */
export function registrationLines(rows: readonly RetentionRow[], unit: Unit): Line[] {
  const lines: Line[] = []
  for (const { values } of rows) {
    for (const [offset, { date, count }] of values.entries()) {
      lines[offset] ??= lineOf(offset, values.length, unit)
      lines[offset].data.push({ x: formatPeriod(date, unit), y: count, count })
    }
  }
  return lines
}

/** The last day of the range. A reference date that begins it is moved by so many periods. */
export function periodEndOf(date: string, type: 'start' | 'end', count: number, unit: PeriodUnit): string {
  if (type === 'end') return date
  const day = Temporal.PlainDate.from(date)
  return day.add({ [`${unit}s`]: Math.max(0, count) }).toString()
}
