/** The period that the address of the automations page names. What it leaves out is filled in, by the clock of UTC. */
import { automationUnits } from '#contract/staff'

type Unit = (typeof automationUnits)[number]
export interface AutomationQuery {
  durationUnit: Unit
  startDate: string
  endDate: string
}

/** How long the shown period is, in the named unit. */
const spans: Record<Unit, readonly [amount: number, unit: 'day' | 'month']> = {
  hour: [2, 'day'],
  day: [1, 'month'],
  week: [6, 'month'],
  month: [24, 'month'],
  year: [144, 'month'],
}
const shortNames: Record<string, Unit> = { h: 'hour', d: 'day', w: 'week', M: 'month', y: 'year' }

export const readUnit = (given: unknown): Unit => {
  const name = String(given ?? '')
  return shortNames[name] ?? automationUnits.find(unit => unit === name.toLowerCase().replace(/s$/, '')) ?? 'day'
}

function startOf(date: Date, unit: Unit): Date {
  const year = date.getUTCFullYear()
  const month = date.getUTCMonth()
  const day = date.getUTCDate()
  if (unit === 'hour') return new Date(Date.UTC(year, month, day, date.getUTCHours()))
  if (unit === 'week') return new Date(Date.UTC(year, month, day - ((date.getUTCDay() + 6) % 7)))
  return new Date(Date.UTC(year, unit === 'year' ? 0 : month, unit === 'day' ? day : 1))
}

/** The day stays, or becomes the last one of a shorter month. */
function move(date: Date, amount: number, unit: 'hour' | 'day' | 'month'): Date {
  if (unit !== 'month') return new Date(date.getTime() + amount * (unit === 'day' ? 86_400_000 : 3_600_000))
  const moved = new Date(date)
  moved.setUTCMonth(moved.getUTCMonth() + amount)
  if (moved.getUTCDate() !== date.getUTCDate()) moved.setUTCDate(0)
  return moved
}
const lengths: Record<Unit, readonly [number, 'hour' | 'day' | 'month']> = {
  hour: [1, 'hour'],
  day: [1, 'day'],
  week: [7, 'day'],
  month: [1, 'month'],
  year: [12, 'month'],
}

export function readQuery(params: Record<string, unknown>, now = new Date()): AutomationQuery {
  const durationUnit = readUnit(params.durationUnit)
  const [length, lengthUnit] = lengths[durationUnit]
  const endDate =
    (params.endDate as string | null) ||
    new Date(move(startOf(now, durationUnit), length, lengthUnit).getTime() - 1).toISOString()
  const [span, spanUnit] = spans[durationUnit]
  const end = new Date(endDate)
  const start = Number.isNaN(end.getTime()) ? endDate : move(startOf(end, durationUnit), -span, spanUnit).toISOString()
  return { durationUnit, startDate: (params.startDate as string | null) || start, endDate }
}
