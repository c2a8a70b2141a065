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

/** In this many days a weekday says enough. */
const weekdayDays = 6

export function getNearDate(
  { date, endDate, duration, hasTime }: FieldValue,
  { settings, timezone, now$ }: Pick<CellContext, 'settings' | 'timezone' | 'now$'>,
): string {
  const read = getUniversalDateTime({ timezone })
  const start = date ? read(date) : null
  // A bar of a timeline keeps its length, not its last day.
  const last = endDate || duration ? endOf({ date, endDate, duration, hasTime }, getZone(timezone)) : null
  const end = last === null ? null : read(last)
  const now = read(now$.getValue())
  if (!start || !now) return ''
  const language = getLocale()
  const hasYear = start.year !== now.year || (end !== null && end.year !== now.year)
  const format = dayFormat(`${language} ${start.timeZoneId} ${hasYear}`)
  // An evening that ends past midnight is one evening: people ask when it begins.
  const isAppointment = end !== null && hasTime === true && end.epochMilliseconds - start.epochMilliseconds < dayLength
  if (end && !isAppointment && !end.toPlainDate().equals(start.toPlainDate()))
    return format.formatRange(start.epochMilliseconds, end.epochMilliseconds)

  const days = differenceInCalendarDays(start, now)
  const nameDay = () => {
    if (Math.abs(days) <= 1) return capitalize(relativeFormat(language).format(days, 'day'))
    if (days > 0 && days <= weekdayDays) return capitalize(start.toLocaleString(language, { weekday: 'long' }))
    return format.format(start.epochMilliseconds)
  }
  return hasTime ? `${nameDay()}, ${formatDateTime(start, getDateFormat('time', settings))}` : nameDay()
}
