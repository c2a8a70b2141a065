/**
 * Finds the date in a text that a person wrote: "15/04/2019", "Friday, April 15, 2019", "15. April 2019 4:47 pm",
 * "2019-04-15T16:47".
 */
import type { MigrationParameters } from '#contract/elements'
import { toISODateString } from '#shared/dates/days'
import { eras, spellOutEastAsianDate } from '#shared/dates/east-asian'
import { findMonth } from '#shared/dates/month-names'
import { getZone, isInCalendar } from '#shared/dates/zones'
import { findDayFirst } from '#shared/exchange/read-dates'

interface FoundDate {
  date: string
  hasTime: boolean
}
export const writeMoment = (
  date: number,
  hasTime: boolean,
  timezone: string | null | undefined,
): FoundDate | undefined =>
  isInCalendar(date) ? { date: toISODateString({ date, hasTime, timezone }), hasTime } : undefined

const momentText = /^\d{4}-\d\d-\d\dT[\d:.]+(Z|[+-]\d\d:?\d\d)$/
const timeText = /(\d{1,2}):(\d\d)(?::[\d.]+)?\s*([ap]m)?/i

type Day = readonly [year: string, month: string, day: string]

/** A year in full says where it stands, a month's name where that does; the rest goes by what the person chose. */
function findDay(text: string, first: MigrationParameters['dateFormat']): Day | undefined {
  const numbers = text.match(/\d+/g) ?? []
  const named = (text.match(/\p{L}{3,}/gu) ?? []).map(findMonth).findLast(Boolean)
  const [a = '', b = '', c = ''] = numbers
  const isYearFirst = a.length > 2 || (first === 'year' && numbers.at(-1)?.length !== 4)
  if (numbers.length !== (named ? 2 : 3)) return undefined
  if (named) return isYearFirst ? [a, String(named), b] : [b, String(named), a]
  if (isYearFirst) return [a, b, c]
  return Number(a) > 12 || (first === 'day' && Number(b) <= 12) ? [c, b, a] : [c, a, b]
}

/**
 * People write a column in one order. Where some of its days fit only the order that was not chosen, and none only the
 * chosen one, all are read so: else 6 March would become 3 June beside 18 August.
 */
export function findDateOrder(
  texts: Iterable<string>,
  chosen: MigrationParameters['dateFormat'] = 'month',
): MigrationParameters['dateFormat'] {
  const isDayFirst = findDayFirst(texts)
  if (chosen === 'year' || isDayFirst === undefined) return chosen
  return isDayFirst ? 'day' : 'month'
}

function fullYear(year: number): number {
  if (year < 70) return year + 2000
  if (year < 100) return year + 1900
  return year < 200 ? year + eras.民國 : year
}

/** Nothing for a day that no month has. */
export function readDate(
  written: string,
  { dateFormat, timeFormat = 'no_time' }: MigrationParameters,
  timezone: string | null | undefined,
): FoundDate | undefined {
  const text = spellOutEastAsianDate(written)
  const wantsTime = timeFormat !== 'no_time'
  if (momentText.test(text)) return writeMoment(Date.parse(text), wantsTime, timezone)
  const [time = '', hour = '0', minute = '0', half] = timeText.exec(text) ?? []
  const found = findDay(text.replace(time, ''), dateFormat)
  if (!found) return undefined
  const [year, month, day] = found.map(Number) as [number, number, number]
  const midnight = new Date(Date.UTC(fullYear(year), month - 1, day))
  if (midnight.getUTCMonth() !== month - 1 || midnight.getUTCDate() !== day || !isInCalendar(midnight.getTime()))
    return undefined
  const hours = half ? (Number(hour) % 12) + (half.toLowerCase() === 'pm' ? 12 : 0) : Number(hour)
  const hasTime = wantsTime && time !== '' && hours < 24 && Number(minute) < 60
  const clock = midnight.getTime() + (hasTime ? (hours * 60 + Number(minute)) * 60_000 : 0)
  return writeMoment(getZone(timezone).momentAt(clock), hasTime, timezone)
}
