/** Durations, as they are stored: "3 days", "-1 hour". */
import { memoize } from 'es-toolkit'
import { getDateLocale } from '../formats/languages'
import { dayAt, dayLength, isInCalendar, writeDay, type Zone } from './zones'

/** Units of the clock, by their length. Those of the calendar have none: a day can be an hour shorter. */
const clockUnits = { millisecond: 1, second: 1000, minute: 60_000, hour: 3_600_000 } as const
const calendarUnits = {
  day: { days: 1, months: 0 },
  week: { days: 7, months: 0 },
  month: { days: 0, months: 1 },
  quarter: { days: 0, months: 3 },
  year: { days: 0, months: 12 },
} as const
type ClockUnit = keyof typeof clockUnits
export type CalendarUnit = keyof typeof calendarUnits
export type DurationUnit = ClockUnit | CalendarUnit

const shortForms: Readonly<Record<string, DurationUnit>> = {
  ms: 'millisecond',
  s: 'second',
  m: 'minute',
  h: 'hour',
  d: 'day',
  w: 'week',
  M: 'month',
  Q: 'quarter',
  y: 'year',
}
const isUnit = (word: string): word is DurationUnit =>
  Object.hasOwn(clockUnits, word) || Object.hasOwn(calendarUnits, word)
export const isCalendarUnit = (unit: DurationUnit): unit is CalendarUnit => Object.hasOwn(calendarUnits, unit)

/** The unit that a word means: "days", "Day" and "d" are days. */
export function findDurationUnit(word: string): DurationUnit | null {
  if (Object.hasOwn(shortForms, word)) return shortForms[word] as DurationUnit
  const singular = word.toLowerCase().replace(/s$/, '')
  return isUnit(singular) ? singular : null
}

/** The signed number and the unit of the first duration in a text; null without one. */
export function splitDurationString(text: unknown): [number: number, unit: DurationUnit] | null {
  const found = typeof text === 'string' ? /(\d+)\s*(\w+)/.exec(text) : null
  const unit = findDurationUnit(found?.[2] ?? '')
  if (!found || !unit) return null
  // Backwards by hand: a pattern that begins with blanks takes for ever on a text full of them.
  let isNegative = false
  for (let place = found.index - 1; /[\s-]/.test(found.input[place] ?? ''); place--)
    if (found.input[place] === '-') isNegative = !isNegative
  const number = Number(found[1])
  return [isNegative && number !== 0 ? -number : number, unit]
}

/** One half of a stored duration; absent where the text holds none. */
export function getPartOfDurationString(text: string | null | undefined, part: 'number'): number | undefined
export function getPartOfDurationString(text: string | null | undefined, part: 'unit'): DurationUnit | undefined
export function getPartOfDurationString(text: string | null | undefined, part: 'number' | 'unit') {
  return splitDurationString(text)?.[part === 'number' ? 0 : 1]
}

/** The length of a unit where no calendar says more. */
function usualLength(unit: DurationUnit): number {
  if (!isCalendarUnit(unit)) return clockUnits[unit]
  const { days, months } = calendarUnits[unit]
  return dayLength * (unit === 'year' ? 365 : days + 30 * months)
}
const isLongerThanCalendar = (number: number, unit: DurationUnit) =>
  Math.abs(number) * usualLength(unit) > 10_000 * usualLength('year')

/** The day that so many units later is; of a month without the 31st, the last one. Null where the calendar ends. */
export function addToDay(day: number, number: number, unit: CalendarUnit): number | null {
  if (isLongerThanCalendar(number, unit)) return null
  const { days, months } = calendarUnits[unit]
  let later = day + number * days
  if (months) {
    const date = Temporal.PlainDate.from(writeDay(day)).add({ months: number * months })
    later = Date.parse(date.toString()) / dayLength
  }
  return isInCalendar(later * dayLength) ? later : null
}

/**
 * Clock units are added as they pass. Across a clock change, calendar units keep the time of day. Null where the
 * calendar ends.
 */
export function addToMoment(moment: number, number: number, unit: DurationUnit, zone: Zone): number | null {
  if (isLongerThanCalendar(number, unit)) return null
  if (!isCalendarUnit(unit)) {
    const later = moment + number * clockUnits[unit]
    return isInCalendar(later) ? later : null
  }
  const start = zone.wallClock(moment)
  const day = addToDay(dayAt(start), number, unit)
  return day === null ? null : zone.momentAt(start + (day - dayAt(start)) * dayLength)
}

/**
 * Whole units from one moment to another; negative backwards. Calendar units are counted as the clocks there show them.
 */
export function countUnits(from: number, to: number, unit: DurationUnit, zone: Zone): number {
  if (!isCalendarUnit(unit)) return Math.trunc((to - from) / clockUnits[unit]) || 0
  const { days, months } = calendarUnits[unit]
  if (days) return Math.trunc((zone.wallClock(to) - zone.wallClock(from)) / dayLength / days) || 0
  const passed = zone
    .dateTime(from)
    .toPlainDateTime()
    .until(zone.dateTime(to).toPlainDateTime(), { largestUnit: 'month' })
  return Math.trunc(passed.months / months) || 0
}

const formatterFor = memoize((key: string) => {
  const [language = '', unit] = key.split(' ')
  return new Intl.NumberFormat(getDateLocale(language), {
    style: 'unit',
    unit,
    unitDisplay: 'long',
    useGrouping: false,
  })
})
/** How a unit is called behind a number: in Russian 1, 2 and 5 days have a word each. */
export const nameDurationUnit = (unit: DurationUnit, number: number, language: string): string =>
  formatterFor(`${language} ${unit}`)
    .formatToParts(number)
    .find(({ type }) => type === 'unit')?.value ?? unit
/** "3 days", in the words of a language. */
export function writeDuration([number, unit]: readonly [number, DurationUnit], locale = 'en'): string {
  if (unit === 'quarter') return writeDuration([3 * number, 'month'], locale)
  return formatterFor(`${locale} ${unit}`).format(number)
}

/** A length of time in the largest unit that it fills without a rest, else in minutes. */
export function formatDuration(value: number, unit: string, locale?: string): string {
  const known = findDurationUnit(unit)
  const length = known && Number.isFinite(value) ? value * usualLength(known) : 0
  const fitting = Math.round(length / clockUnits.minute)
    ? (['day', 'hour'] as const).find(each => length % usualLength(each) === 0)
    : undefined
  const shown = fitting ?? 'minute'
  return writeDuration([Math.round(length / usualLength(shown)), shown], locale)
}
