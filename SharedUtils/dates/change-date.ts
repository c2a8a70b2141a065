/**
 * What moving or stretching an entry does to its date, in every calendar and timeline.
 * Knows no pixels: a grid says which day or minute its pointer means, and stores what comes back as one change.
 * Always true: time of day and length stay when a move crosses a change of the clocks, and no end lies before its start.
 */
import { isCalendarUnit, splitDurationString } from './durations'
import { type DateValue, endOf, startOf } from './entry-dates'
import { dayAt, dayLength, getZone, isInCalendar, writeDay, type Zone } from './zones'

export type DateEdge = 'start' | 'end'
/** Days count from 1970, as in `zones`; minutes count from midnight, as clocks show them. */
export type DateChange =
  | { type: 'move'; days: number }
  /** To the whole day: a time of day is given up. */
  | { type: 'moveToDay'; day: number }
  | { type: 'moveToTime'; day: number; minute: number }
  | { type: 'stretch'; edge: DateEdge; days: number }
  | { type: 'stretchToTime'; edge: DateEdge; day: number; minute: number }
  | { type: 'unschedule' }

export const minuteLength = 60_000
/** In a grid of hours, a date without an end is as long as this. So is a day that gets a time. */
export const minutesWithoutEnd = 60

const nothing: DateValue = { date: null, endDate: null, duration: null, hasTime: null }

/** Clock times and days of a value, free of zones. */
interface Span {
  start: number
  end: number
}

/** The members that change: none where all stays as it is. Null where the change is not possible. */
export function changeDate(value: DateValue, change: DateChange, timezone?: string | null): Partial<DateValue> | null {
  const zone = getZone(timezone)
  const after = change.type === 'unschedule' ? nothing : apply(value, change, zone)
  if (!after) return null
  const keys = Object.keys(nothing) as (keyof DateValue)[]
  return Object.fromEntries(keys.filter(key => (after[key] ?? null) !== (value[key] ?? null)).map(k => [k, after[k]]))
}

function apply(value: DateValue, change: Exclude<DateChange, { type: 'unschedule' }>, zone: Zone): DateValue | null {
  const span = spanOf(value, zone)
  switch (change.type) {
    case 'move':
      return span && (change.days ? moveBy(value, span, change.days * dayLength, zone) : value)
    case 'moveToDay':
      return moveToDay(value, span, change.day, zone)
    case 'moveToTime':
      return moveToTime(value, span, clockAt(change), zone)
    case 'stretch':
      if (!span || !change.days) return span && value
      return stretch(
        value,
        { ...span, [change.edge]: span[change.edge] + change.days * dayLength },
        change.edge,
        zone,
        change.days,
      )
    case 'stretchToTime': {
      if (!span || !value.hasTime) return null
      const end = span.end > span.start ? span.end : span.start + minutesWithoutEnd * minuteLength
      return stretch(value, { ...span, end, [change.edge]: clockAt(change) }, change.edge, zone)
    }
  }
}

const clockAt = ({ day, minute }: { day: number; minute: number }) => day * dayLength + minute * minuteLength

function spanOf(value: DateValue, zone: Zone): Span | null {
  const start = startOf(value, zone)
  const end = endOf(value, zone)
  return start === null || end === null ? null : { start: zone.wallClock(start), end: zone.wallClock(end) }
}

const write = (clock: number, hasTime: unknown, zone: Zone) =>
  hasTime ? new Date(zone.momentAt(clock)).toISOString() : writeDay(dayAt(clock))

function moveBy(value: DateValue, { start, end }: Span, way: number, zone: Zone): DateValue | null {
  if (!isInCalendar(start + way) || !isInCalendar(end + way)) return null
  const stored = value.endDate ? spanOf({ ...value, duration: null }, zone)?.end : undefined
  return {
    ...value,
    date: write(start + way, value.hasTime, zone),
    endDate: stored === undefined || stored < start ? null : write(stored + way, value.hasTime, zone),
  }
}

function moveToDay(value: DateValue, span: Span | null, day: number, zone: Zone): DateValue | null {
  if (!isInCalendar(day * dayLength)) return null
  if (!span) return { ...value, date: writeDay(day), endDate: null, hasTime: false }
  if (!value.hasTime) return moveBy(value, span, (day - dayAt(span.start)) * dayLength, zone)
  // An end at midnight belongs to the day before.
  const days = dayAt(Math.max(span.end - 1, span.start)) - dayAt(span.start)
  const lastsDays = value.endDate && !value.duration && days > 0
  return { ...value, date: writeDay(day), endDate: lastsDays ? writeDay(day + days) : null, hasTime: false }
}

function moveToTime(value: DateValue, span: Span | null, start: number, zone: Zone): DateValue | null {
  if (span && value.hasTime) return start === span.start ? value : moveBy(value, span, start - span.start, zone)
  if (!isInCalendar(start)) return null
  const unit = splitDurationString(value.duration)?.[1]
  const lastsDays = unit !== undefined && isCalendarUnit(unit)
  const hasEnd = span !== null && (lastsDays || Boolean(value.endDate))
  return {
    date: write(start, true, zone),
    endDate: hasEnd ? write(start + minutesWithoutEnd * minuteLength, true, zone) : null,
    duration: lastsDays ? null : value.duration,
    hasTime: true,
  }
}

/** Of a date without a time whose duration says them. */
function countWholeDays({ hasTime, duration }: DateValue): number | undefined {
  const [number, unit] = splitDurationString(duration) ?? [0, undefined]
  if (hasTime || number <= 0) return undefined
  return unit === 'day' ? number : unit === 'week' ? number * 7 : undefined
}

/**
 * The edge that was not pulled stays where people see it, also where only a duration told it. What lasts whole days goes
 * on doing so, and nothing ends on the day on which it begins.
 */
function stretch(
  value: DateValue,
  { start, end }: Span,
  edge: DateEdge,
  zone: Zone,
  byDays?: number,
): DateValue | null {
  if (end < start || !isInCalendar(start) || !isInCalendar(end)) return null
  const date = edge === 'start' ? write(start, value.hasTime, zone) : value.date
  const days = byDays && countWholeDays(value)
  if (days) return { ...value, date, duration: `${days + (edge === 'end' ? byDays : -byDays)} days` }
  const keepsEnd = edge === 'start' && value.endDate && !value.duration
  const endDate = keepsEnd ? value.endDate : write(end, value.hasTime, zone)
  const isOneDay = !value.hasTime && dayAt(start) === dayAt(end)
  return { ...value, date, endDate: isOneDay ? null : endDate, duration: null }
}
