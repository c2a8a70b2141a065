/** Dates as people say them: "Today, 17:00", "Monday", "12 Mar". For cards, where a glance has to do. */
import { memoize } from 'es-toolkit'
import { getLocale } from '#client/core'
import { differenceInCalendarDays } from '#shared/dates/days'
import { formatDateTime, getDateFormat } from '#shared/dates/display'
import { endOf } from '#shared/dates/entry-dates'
import { dayLength, getUniversalDateTime, getZone } from '#shared/dates/zones'
import type { CellContext, FieldValue } from '../field-view'

const dayFormat = memoize((key: string) => {
  const [language, timeZone, hasYear] = key.split(' ')
  return new Intl.DateTimeFormat(language, {
    timeZone,
    day: 'numeric',
    month: 'short',
    year: hasYear === 'true' ? 'numeric' : undefined,
  })
})
const relativeFormat = memoize((language: string) => new Intl.RelativeTimeFormat(language, { numeric: 'auto' }))
const capitalize = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

/** Browsers write a range in digits ("01/05～01/13") in these languages, but each of its days in words ("1月5日"). */
const separatorsOfRanges: Readonly<Record<string, string>> = { ja: '～', 'zh-Hant': '至' }

function writeRange(start: Moment, end: Moment, hasYear: boolean): string {
  const language = getLocale()
  const format = dayFormat(`${language} ${start.timeZoneId} ${hasYear}`)
  const separator = separatorsOfRanges[language]
  return separator
    ? [start, end].map(day => format.format(day.epochMilliseconds)).join(separator)
    : format.formatRange(start.epochMilliseconds, end.epochMilliseconds)
}

/** In this many days a weekday says enough. */
const weekdayDays = 6

type DateContext = Pick<CellContext, 'settings' | 'timezone' | 'now$'>
type Moment = NonNullable<ReturnType<ReturnType<typeof getUniversalDateTime>>>

function readNearDate(
  { date, endDate, duration, hasTime }: FieldValue,
  { timezone, now$ }: DateContext,
): { start: Moment; now: Moment; end: Moment | null } | undefined {
  const read = getUniversalDateTime({ timezone })
  const start = date ? read(date) : null
  const now = read(now$.getValue())
  if (!start || !now) return undefined
  // A bar of a timeline keeps its length, not its last day.
  const last = endDate || duration ? endOf({ date, endDate, duration, hasTime }, getZone(timezone)) : null
  const end = last === null ? null : read(last)
  // An evening that ends past midnight is one evening: people ask when it begins.
  const isAppointment = end !== null && hasTime === true && end.epochMilliseconds - start.epochMilliseconds < dayLength
  const hasLaterEnd = end && !isAppointment && !end.toPlainDate().equals(start.toPlainDate())
  return { start, now, end: hasLaterEnd ? end : null }
}

function nameDay(day: Moment, now: Moment): string {
  const language = getLocale()
  const days = differenceInCalendarDays(day, now)
  if (Math.abs(days) <= 1) return capitalize(relativeFormat(language).format(days, 'day'))
  if (days > 0 && days <= weekdayDays) return capitalize(day.toLocaleString(language, { weekday: 'long' }))
  return dayFormat(`${language} ${day.timeZoneId} ${day.year !== now.year}`).format(day.epochMilliseconds)
}

export function getNearDate(value: FieldValue, context: DateContext): string {
  const read = readNearDate(value, context)
  if (!read) return ''
  const { start, end, now } = read
  if (end) return writeRange(start, end, start.year !== now.year || end.year !== now.year)
  const day = nameDay(start, now)
  return value.hasTime ? `${day}, ${formatDateTime(start, getDateFormat('time', context.settings))}` : day
}

/** Below the name of that day. */
export function getLastTime(value: FieldValue, context: DateContext): string {
  const read = readNearDate(value, context)
  return read ? formatDateTime(read.end ?? read.start, getDateFormat('time', context.settings)) : ''
}

/** In a column that has no room for more: until when, and of today only the time. */
export function getLastDay(value: FieldValue, context: DateContext): string {
  const read = readNearDate(value, context)
  if (!read) return ''
  const { start, end, now } = read
  const isTimeOfToday = !end && value.hasTime && start.toPlainDate().equals(now.toPlainDate())
  return isTimeOfToday ? formatDateTime(start, getDateFormat('time', context.settings)) : nameDay(end ?? start, now)
}
