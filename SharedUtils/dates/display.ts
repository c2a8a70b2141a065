/** Dates as people read them, in the formats that they chose. */
import type { DateFormat, TimeFormat } from '../formats/dates'
import { splitDurationString, writeDuration } from './durations'
import { type DateInput, dayAt, getZone, readMoment } from './zones'

interface DateSettings {
  dateFormat: DateFormat
  timeFormat: TimeFormat
}

/** "full" is the date with its time. */
export const getDateFormat = (kind: 'date' | 'time' | 'full', { dateFormat, timeFormat }: DateSettings): string =>
  ({ date: dateFormat, time: timeFormat, full: `${dateFormat} ${timeFormat}` })[kind]

const padded = (number: number) => String(number).padStart(2, '0')
/** Of what the clocks show, as if it were UTC: to ask the date library for each part takes a hundred times as long. */
const tokens: Readonly<Record<string, (clock: Date) => string | number>> = {
  YYYY: clock => String(clock.getUTCFullYear()).padStart(4, '0'),
  MM: clock => padded(clock.getUTCMonth() + 1),
  DD: clock => padded(clock.getUTCDate()),
  HH: clock => padded(clock.getUTCHours()),
  h: clock => clock.getUTCHours() % 12 || 12,
  mm: clock => padded(clock.getUTCMinutes()),
  A: clock => (clock.getUTCHours() < 12 ? 'AM' : 'PM'),
}
function formatClock(wallClock: number, pattern: string): string {
  const clock = new Date(wallClock)
  return pattern.replace(/YYYY|MM|DD|HH|mm|h|A/g, token => String(tokens[token]?.(clock)))
}
export const formatDateTime = (date: Temporal.ZonedDateTime, pattern: string): string =>
  formatClock(date.epochMilliseconds + date.offsetNanoseconds / 1e6, pattern)

interface DateDisplay {
  startDate: DateInput | null | undefined
  endDate?: DateInput | null
  duration?: string | null
  hasTime?: boolean | null
  timeOnly?: boolean
  timezone?: string | null
  userSettings: DateSettings
  /** Of the words of a duration. */
  locale?: string
}
/** "13.05.2024 09:00 - 11:00". Nothing without a start; a day has no text where only the time is wanted. */
export function getDateDisplayString({
  startDate,
  endDate,
  duration,
  hasTime,
  timeOnly = false,
  timezone,
  userSettings,
  locale,
}: DateDisplay): string | undefined {
  const zone = getZone(timezone)
  const read = (date: DateInput) => {
    const moment = readMoment(date, zone)
    return moment === null ? null : zone.wallClock(moment)
  }
  const start = startDate ? read(startDate) : null
  if (start === null) return undefined
  const write = (wallClock: number, kind: 'date' | 'time' | 'full') =>
    formatClock(wallClock, getDateFormat(kind, userSettings))
  const end = endDate && (hasTime || !timeOnly) ? read(endDate) : null

  let text = ''
  if (hasTime) text = write(start, timeOnly ? 'time' : 'full')
  else if (!timeOnly) text = write(start, 'date')
  if (end !== null) {
    const isSameDay = dayAt(end) === dayAt(start)
    text += ` - ${write(end, hasTime ? (timeOnly || isSameDay ? 'time' : 'full') : 'date')}`
  } else if (!timeOnly) {
    const length = splitDurationString(duration)
    if (length) text += ` - ${writeDuration([Math.abs(length[0]), length[1]], locale)}`
  }
  return text
}
