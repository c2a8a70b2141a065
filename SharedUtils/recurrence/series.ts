/**
 * The dates of one rule. The library knows the standard and works in UTC; here the clock times of the rule's zone go in
 * and come out as if they were UTC, so a series at nine stays at nine when clocks change.
 * For the library a series has no end: with one it would begin to count at the beginning.
 */
import type { RRuleTemporal } from 'rrule-temporal'
import { type DateInput, dayAt, dayLength, getZone, type Zone } from '../dates/zones'
import { countDaysBefore } from './count'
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
  const [firstDay, timeOfDay] = [dayAt(start), start - dayAt(start) * dayLength]
  const endless = new Library({
    freq: frequency.toUpperCase() as Uppercase<typeof frequency>,
    interval,
    tzid: 'UTC',
    dtstart: Temporal.Instant.fromEpochMilliseconds(start).toZonedDateTimeISO('UTC'),
    ...(byDay?.length && { byDay: byDay.map(({ weekday, nth }) => `${nth || ''}${weekday}`) }),
    ...(byMonthDay?.length && { byMonthDay: [...byMonthDay] }),
  })

  const countBefore = (clock: Clock): number =>
    countDaysBefore(rule, firstDay, Math.ceil((clock - timeOfDay) / dayLength)) ??
    endless.between(new Date(start), new Date(clock), true).filter(date => date.epochMilliseconds < clock).length

  /** Where an endless series has this number. */
  const findClock = (sequence: number): Clock | undefined => {
    if (countDaysBefore(rule, firstDay, firstDay + 1) === undefined)
      return endless.all((_, index) => index <= sequence).at(sequence)?.epochMilliseconds
    const isBehind = (day: number) => (countDaysBefore(rule, firstDay, day + 1) ?? 0) > sequence
    let [from, to] = [firstDay, firstDay + 1]
    while (!isBehind(to)) {
      if (to > lastDay) return undefined
      ;[from, to] = [to, to + 2 * (to - firstDay)]
    }
    while (from < to) {
      const middle = (from + to) >> 1
      if (isBehind(middle)) to = middle
      else from = middle + 1
    }
    return from * dayLength + timeOfDay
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
    readClock,
    isException: (date: DateInput): boolean => exceptions.has(zone.momentAt(readClock(date))),
  }
}
