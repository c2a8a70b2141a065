/**
 * Moments, days, and the zones between them.
 * A moment is a number, milliseconds since 1970 as in `Date.now()`: it compares with `<` and crosses threads.
 * A day is a number, too: days since 1 January 1970, wherever they are lived. It has no moment before a zone gives it
 * one.
 * Views and filters ask for 100,000 entries at once, so a zone remembers its offsets, and the date library only decides
 * where clocks change.
 */
import { memoize } from 'es-toolkit'

export const dayLength = 86_400_000
export const dayAt = (wallClock: number): number => Math.floor(wallClock / dayLength)
/** YYYY-MM-DD, the form in which days are stored. */
export const writeDay = (day: number): string => new Date(day * dayLength).toISOString().slice(0, 10)
/** From 1, a Monday. The first day since 1970 was a Thursday. */
export const isoWeekdayOf = (day: number): number => ((((day + 3) % 7) + 7) % 7) + 1
/** `isoWeekday`: with which weeks begin. */
export const startOfWeek = (day: number, { isoWeekday }: { isoWeekday: number }): number =>
  day - ((isoWeekdayOf(day) - isoWeekday + 7) % 7)

/**
 * Years have four digits here, in every zone. Whatever lies beyond, or is no number, is no date. The last day is one: it
 * stands for "never ends".
 */
const [firstMoment, lastMoment] = [Date.parse('0001-01-02'), Date.parse('9999-12-31')]
export const isInCalendar = (moment: number): boolean => moment >= firstMoment && moment <= lastMoment

export interface Zone {
  readonly id: string
  /** What the clocks show there, as if it were the time in UTC. */
  wallClock(moment: number): number
  /** When they show it. Of two such moments the first; a time that a clock change skips comes as much later. */
  momentAt(wallClock: number): number
  /** The first moment of a day: midnight, unless a clock change skips it. */
  startOf(day: number): number
  dateTime(moment: number): Temporal.ZonedDateTime
}

function makeZone(id: string): Zone {
  const dateTime = (moment: number) => Temporal.Instant.fromEpochMilliseconds(moment).toZonedDateTimeISO(id)

  /** The time around a moment in which no clock changes. */
  const measure = (moment: number) => {
    // One nanosecond later, because the clock change that begins the time counts to it.
    const from =
      dateTime(moment).add({ nanoseconds: 1 }).getTimeZoneTransition('previous')?.epochMilliseconds ??
      Number.NEGATIVE_INFINITY
    const to = dateTime(moment).getTimeZoneTransition('next')?.epochMilliseconds ?? Number.POSITIVE_INFINITY
    return { from, to, offset: dateTime(moment).offsetNanoseconds / 1e6 }
  }
  const measured: ReturnType<typeof measure>[] = []
  let last = { from: 0, to: 0, offset: 0 }
  const offsetAt = (moment: number) => {
    if (moment < last.from || moment >= last.to) {
      const known = measured.find(({ from, to }) => moment >= from && moment < to)
      last = known ?? measure(moment)
      if (!known) measured.push(last)
    }
    return last.offset
  }
  /** The offset when the clocks show this, unless they change around that day. */
  const steadyOffset = (wallClock: number) => {
    const before = offsetAt(wallClock - dayLength)
    return before === offsetAt(wallClock + dayLength) ? before : undefined
  }
  return {
    id,
    dateTime,
    wallClock: moment => moment + offsetAt(moment),
    momentAt(wallClock) {
      const offset = steadyOffset(wallClock)
      if (offset !== undefined) return wallClock - offset
      return Temporal.PlainDateTime.from(new Date(wallClock).toISOString().slice(0, -1)).toZonedDateTime(id)
        .epochMilliseconds
    },
    startOf(day) {
      const offset = steadyOffset(day * dayLength)
      if (offset !== undefined) return day * dayLength - offset
      return Temporal.PlainDate.from(writeDay(day)).toZonedDateTime(id).epochMilliseconds
    },
  }
}
const zoneById = memoize(makeZone)

let device = { id: '', askedAt: Number.NEGATIVE_INFINITY }
/** Asked once a second: the answer costs as much as a hundred dates, and a person who travels changes it. */
function deviceZone(): Zone {
  const now = performance.now()
  if (now - device.askedAt > 1000) device = { id: Temporal.Now.timeZoneId(), askedAt: now }
  return zoneById(device.id)
}

const namedZone = memoize((timezone: string) => {
  try {
    return zoneById(Temporal.Now.zonedDateTimeISO(timezone).timeZoneId)
  } catch {
    return undefined
  }
})
/** The zone of that name; the device's own for no name, and for one that this device doesn't know. */
export const getZone = (timezone: string | null | undefined): Zone => (timezone && namedZone(timezone)) || deviceZone()

export type DateInput = string | number | Date

const dayText = /^\d{4}-\d\d-\d\d$/
/**
 * Reads a stored or typed date. A day is its first moment in the zone, also when it comes with a time although it has
 * none. Null for what is no date.
 */
export function readMoment(value: DateInput, zone: Zone, hasTime?: boolean | null): number | null {
  const isDay = typeof value === 'string' && dayText.test(value)
  const moment = isDay
    ? // `Date.UTC` takes the year 50 for 1950.
      new Date(0).setUTCFullYear(+value.slice(0, 4), +value.slice(5, 7) - 1, +value.slice(8))
    : new Date(value).getTime()
  if (!isInCalendar(moment)) return null
  if (isDay) return zone.startOf(moment / dayLength)
  return hasTime === false ? zone.startOf(dayAt(zone.wallClock(moment))) : moment
}

interface ReadDateTime {
  (): Temporal.ZonedDateTime
  (value: DateInput): Temporal.ZonedDateTime | null
}
/** Makes what reads dates in a zone: a day's first moment, any other moment as it is, now without a value. */
export function getUniversalDateTime({ timezone }: { timezone?: string | null } = {}): ReadDateTime {
  const zone = getZone(timezone)
  return ((value: DateInput = Date.now()) => {
    const moment = readMoment(value, zone)
    return moment === null ? null : zone.dateTime(moment)
  }) as ReadDateTime
}
