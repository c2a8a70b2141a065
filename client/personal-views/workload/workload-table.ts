/** The hours of people as a table: a row for each, a column for each period. */
import { formatDay } from '#client/controls'
import { text } from '#client/core'
import {
  columnOfDay,
  daysOfColumn,
  type TimeUnit,
  unassignedFakeUser,
  type WorkloadPerson,
  type WorkloadRules,
  type WorkloadStatistics,
} from '#client/viewModi/workload'
import type { DaySpan } from '#shared/dates/entry-dates'
import { dayLength } from '#shared/dates/zones'

interface Input {
  /** Both days belong to it. It grows to whole periods. */
  span: DaySpan
  unit: TimeUnit
  isoWeekday: number
  people: readonly WorkloadPerson[]
  statistics: WorkloadStatistics
  rules: WorkloadRules
}

/** So many units before and after today a table begins and ends, unless somebody says otherwise. */
export const usualSpans: Readonly<Record<TimeUnit, number>> = { day: 31, week: 12, month: 12, quarter: 20, year: 5 }

/** "05 Mar 2024", "04-10 Mar 2024", "2024/Q1", "2024" */
function namePeriod({ firstDay, lastDay }: DaySpan, unit: TimeUnit): string {
  const first = new Date(firstDay * dayLength)
  const last = new Date(lastDay * dayLength)
  const year = first.getUTCFullYear()
  if (unit === 'year') return String(year)
  if (unit === 'quarter') return `${year}/Q${Math.floor(first.getUTCMonth() / 3) + 1}`
  const dayOf = (date: Date) => String(date.getUTCDate()).padStart(2, '0')
  const month = formatDay(lastDay, { month: 'short' })
  const end = `${dayOf(last)} ${month} ${last.getUTCFullYear()}`
  return unit === 'day' ? end : `${dayOf(first)}-${end}`
}

export function makeWorkloadTable({ span, unit, isoWeekday, people, statistics, rules }: Input) {
  const [from, to] = [span.firstDay, span.lastDay].map(day => columnOfDay(day, unit, isoWeekday)) as [number, number]
  const periods = Array.from({ length: Math.max(to - from + 1, 0) }, (_, place) =>
    daysOfColumn(from + place, unit, isoWeekday),
  )
  const rows = people.map(({ id, name }) => ({
    isNobody: id === unassignedFakeUser.id,
    cells: [
      name,
      ...statistics
        .getWorkloadOfUser(id, periods, rules)
        .columns.map(({ workload }) => (workload > 0 ? `${workload}h` : '')),
    ],
  }))
  rows.sort(
    (a, b) => Number(b.isNobody) - Number(a.isNobody) || (a.cells[0] as string).localeCompare(b.cells[0] as string),
  )
  return {
    fields: [text('MEMBERS'), ...periods.map(period => namePeriod(period, unit))],
    data: rows.map(({ cells }) => cells),
  }
}
