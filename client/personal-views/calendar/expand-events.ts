/** The events of a feed that a calendar shows in some days. Of one that repeats, each occurrence is an event. */
import type { RRuleTemporal } from 'rrule-temporal'
import type { FeedEvent } from '#contract/calendars'
import { findTouchedDays } from '#shared/dates/entry-dates'
import { dayAt, dayLength, getZone, type Zone } from '#shared/dates/zones'
import type { ExternalEvent } from '#shared/views/external-calendars'

export interface MomentRange {
  start: number
  end: number
}
interface ExpansionContext {
  calendarUuid: string
  range: MomentRange
  /** The user's, in which whole days begin. */
  zone: Zone
  Library: typeof RRuleTemporal
}

/** More can't be seen of one event. */
const maxOccurrences = 5000
const dayOf = (date: string) => Date.parse(date.slice(0, 10)) / dayLength

export function expandEvents(events: readonly FeedEvent[], given: ExpansionContext): ExternalEvent[] {
  return events.flatMap(event => {
    const span = event.hasTime ? readTimes(event) : readDays(event, given.zone)
    const found: ExternalEvent = {
      ...span,
      title: event.title,
      hasTime: event.hasTime,
      uuid: `${given.calendarUuid} ${event.uuid}`,
      calendarUuid: given.calendarUuid,
      description: event.description,
      location: event.location,
      url: event.url,
    }
    if (event.rrule) return repeat(event, found, given)
    return overlaps(found, given) ? [found] : []
  })
}

function readTimes({ startDate, endDate, duration }: FeedEvent) {
  const start = Date.parse(startDate)
  const end = endDate ? Date.parse(endDate) : start + (duration ? lengthOf(duration) : 0)
  return { startDate: start, endDate: Math.max(start, end) }
}
/** The day on which it ends in the feed does not belong to it any more. */
function readDays({ startDate, endDate, duration }: FeedEvent, zone: Zone) {
  const first = dayOf(startDate)
  const end = endDate ? dayOf(endDate) : first + (duration ? lengthOf(duration) / dayLength : 0)
  return { startDate: zone.startOf(first), endDate: zone.startOf(Math.max(first, end - 1)) }
}
const lengthOf = (duration: string): number =>
  Temporal.Duration.from(duration).total({ unit: 'milliseconds', relativeTo: '2000-01-01T00:00[UTC]' })

function overlaps({ startDate, endDate, hasTime }: ExternalEvent, { range, zone }: ExpansionContext): boolean {
  const { firstDay, lastDay } = findTouchedDays(startDate, endDate, hasTime, zone)
  return firstDay <= dayAt(zone.wallClock(range.end)) && lastDay >= dayAt(zone.wallClock(range.start))
}

/**
 * The library works in UTC: what clocks show goes in and comes out, so a meeting at nine stays at nine when they change.
 * For it a rule has no last date: with one it would begin to count at the beginning.
 */
function repeat(event: FeedEvent, found: ExternalEvent, context: ExpansionContext): ExternalEvent[] {
  const { range, zone, Library } = context
  const own = event.hasTime ? getZone(event.timezone) : zone
  const [, until] = /UNTIL=([^;]+)/i.exec(event.rrule ?? '') ?? []
  const start = own.wallClock(found.startDate)
  const series = new Library({
    rruleString: `RRULE:${(event.rrule ?? '').replace(/;?UNTIL=[^;]+/i, '').replace(/^;/, '')}`,
    dtstart: Temporal.Instant.fromEpochMilliseconds(start).toZonedDateTimeISO('UTC'),
    tzid: 'UTC',
    maxIterations: 100_000,
    includeDtstart: true,
  })
  const end = Math.min(
    own.wallClock(range.end),
    until ? readUntil(until, own, event.hasTime) : Number.POSITIVE_INFINITY,
  )
  const length = own.wallClock(found.endDate) - start
  // One that has begun before may still go on. Clocks can change meanwhile.
  const from = Math.max(own.wallClock(range.start) - length - dayLength, start)
  if (end < from) return []
  const clocks = series.between(new Date(from), new Date(end), true).map(date => date.epochMilliseconds)
  const exceptions = new Set((event.exceptions ?? []).map(date => (date.length > 10 ? Date.parse(date) : dayOf(date))))
  return clocks.slice(0, maxOccurrences).flatMap(clock => {
    const startDate = own.momentAt(clock)
    if (exceptions.has(startDate) || exceptions.has(dayAt(clock))) return []
    // An hour lasts an hour, a day until the clocks show midnight again.
    const endDate = event.hasTime ? startDate + found.endDate - found.startDate : own.momentAt(clock + length)
    const occurrence = { ...found, startDate, endDate, uuid: `${found.uuid} ${new Date(clock).toISOString()}` }
    return overlaps(occurrence, context) ? [occurrence] : []
  })
}

/**
 * "20310301T080000Z", or a day that belongs to the series as a whole. Some write a moment also where whole days repeat: then
 * its day is meant, wherever somebody reads it.
 */
function readUntil(text: string, zone: Zone, hasTime: boolean): number {
  const [, year, month, day, hour = '23', minute = '59', second = '59', isUtc] =
    /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d)(Z?))?/i.exec(text) ?? []
  const clock = Date.UTC(Number(year), Number(month) - 1, Number(day), Number(hour), Number(minute), Number(second))
  if (!isUtc) return clock
  return hasTime ? zone.wallClock(clock) : Math.max(clock, zone.wallClock(clock))
}
