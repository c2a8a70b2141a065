/**
 * The dates of one rule. The library knows the standard and works in UTC; here the clock times of the rule's zone go in
 * and come out as if they were UTC, so a series at nine stays at nine when clocks change.
 * For the library a series has no end: with one it would begin to count at the beginning.
 */
import type { RRuleTemporal } from 'rrule-temporal'
import { type DateInput, dayAt, dayLength, getZone, type Zone } from '../dates/zones'
import { countDaysBefore, walkDaysFrom } from './count'
import type { RecurrenceRule } from './rule'

export type RRuleLibrary = typeof RRuleTemporal

/** What a clock shows, as if it were a moment in UTC. */
type Clock = number

/** As moments; numbers in the series begin with 0. */
export interface Occurrence {
  sequence: number
  date: number
}

const clockText = /^\d{4}-\d\d-\d\d(T[\d:.]+)?$/
/** A text without a zone is what the clocks there show. */
export const readClockIn = (zone: Zone, date: DateInput): Clock =>
  typeof date === 'string' && clockText.test(date)
    ? Date.parse(date.includes('T') ? `${date}Z` : date)
    : zone.wallClock(new Date(date).getTime())
const lastDay = Date.parse('9999-12-31') / dayLength

export function openSeries(Library: RRuleLibrary, rule: RecurrenceRule) {
  const { frequency, interval, byDay, byMonthDay, count, until, exceptionDates } = rule
  const zone = getZone(rule.timezone ?? 'UTC')
  const readClock = (date: DateInput) => readClockIn(zone, date)

  const start = readClock(rule.dateTimeStart)
  const firstDay = dayAt(start)
  const timeOfDay = start - dayAt(start) * dayLength
  const endless = new Library({
    freq: frequency.toUpperCase() as Uppercase<typeof frequency>,
    interval,
    tzid: 'UTC',
    dtstart: Temporal.Instant.fromEpochMilliseconds(start).toZonedDateTimeISO('UTC'),
    ...(byDay?.length && { byDay: byDay.map(({ weekday, nth }) => `${nth || ''}${weekday}`) }),
    ...(byMonthDay?.length && { byMonthDay: [...byMonthDay] }),
  })

  const countBefore = (clock: Clock): number =>
    countDaysBefore(rule, firstDay, Math.ceil((clock - timeOfDay) / dayLength))

  /** Where an endless series has this number. */
  const findClock = (sequence: number): Clock | undefined => {
    const { value: day } = walkDaysFrom(rule, firstDay, sequence, lastDay).next()
    return day === undefined ? undefined : day * dayLength + timeOfDay
  }
  /** An occurrence at any time of the last day belongs to the series. */
  const endOfLastDay = until ? (dayAt(readClock(until)) + 1) * dayLength - 1 : Number.POSITIVE_INFINITY
  const lastOfCount = count ? (findClock(count - 1) ?? Number.POSITIVE_INFINITY) : Number.POSITIVE_INFINITY
  const end = Math.min(endOfLastDay, lastOfCount, lastDay * dayLength)
  const toMoment = (clock: Clock | undefined) => (clock === undefined || clock > end ? null : zone.momentAt(clock))

  /** A day stands for the occurrence on it. */
  const exceptions = new Set(
    (exceptionDates ?? []).map(date => zone.momentAt(readClock(date) + (date.includes('T') ? 0 : timeOfDay))),
  )

  const isException = (date: DateInput): boolean => exceptions.has(zone.momentAt(readClock(date)))

  return {
    after: (date: DateInput, isInclusive = false): number | null =>
      toMoment(endless.next(new Date(readClock(date)), isInclusive)?.epochMilliseconds),
    before: (date: DateInput, isInclusive = false): number | null => {
      const clock = readClock(date)
      return toMoment(
        (clock > end ? endless.previous(new Date(end), true) : endless.previous(new Date(clock), isInclusive))
          ?.epochMilliseconds,
      )
    },
    /** Between two times of the rule's clocks, both included. */
    findBetween(from: Clock, to: Clock): Occurrence[] {
      if (from > end || to < start) return []
      const clocks = endless
        .between(new Date(from), new Date(Math.min(to, end)), true)
        .map(date => date.epochMilliseconds)
      const first = clocks[0] === undefined ? 0 : countBefore(clocks[0])
      return clocks.map((clock, index) => ({ sequence: first + index, date: zone.momentAt(clock) }))
    },
    findDate: (sequence: number): number | null => toMoment(findClock(sequence)),
    /** The first from this number on that was not taken out. Without a date the series is over there. */
    findRemaining(from: number): { sequence: number; date: number | null } {
      let sequence = from
      for (const day of walkDaysFrom(rule, firstDay, from, lastDay)) {
        const date = toMoment(day * dayLength + timeOfDay)
        if (date === null || !isException(date)) return { sequence, date }
        sequence++
      }
      return { sequence, date: null }
    },
    readClock,
    isException,
  }
}
