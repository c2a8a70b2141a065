/** Dates as people read them, in the formats that they chose. */
import type { DateFormat, TimeFormat } from '../formats/dates'
import { splitDurationString, writeDuration } from './durations'
import { type DateInput, getUniversalDateTime } from './zones'

interface DateSettings {
  dateFormat: DateFormat
  timeFormat: TimeFormat
}

/** "full" is the date with its time. */
export const getDateFormat = (kind: 'date' | 'time' | 'full', { dateFormat, timeFormat }: DateSettings): string =>
  ({ date: dateFormat, time: timeFormat, full: `${dateFormat} ${timeFormat}` })[kind]

const padded = (number: number) => String(number).padStart(2, '0')
const tokens: Readonly<Record<string, (date: Temporal.ZonedDateTime) => string | number>> = {
  YYYY: ({ year }) => String(year).padStart(4, '0'),
  MM: ({ month }) => padded(month),
  DD: ({ day }) => padded(day),
  HH: ({ hour }) => padded(hour),
  h: ({ hour }) => hour % 12 || 12,
  mm: ({ minute }) => padded(minute),
  A: ({ hour }) => (hour < 12 ? 'AM' : 'PM'),
}
export const formatDateTime = (date: Temporal.ZonedDateTime, pattern: string): string =>
  pattern.replace(/YYYY|MM|DD|HH|mm|h|A/g, token => String(tokens[token]?.(date)))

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
  const read = getUniversalDateTime({ timezone })
  const start = startDate ? read(startDate) : null
  if (!start) return undefined
  const write = (date: Temporal.ZonedDateTime, kind: 'date' | 'time' | 'full') =>
    formatDateTime(date, getDateFormat(kind, userSettings))
  const end = endDate && (hasTime || !timeOnly) ? read(endDate) : null

  let text = ''
  if (hasTime) text = write(start, timeOnly ? 'time' : 'full')
  else if (!timeOnly) text = write(start, 'date')
  if (end) {
    const isSameDay = end.toPlainDate().equals(start.toPlainDate())
    text += ` - ${write(end, hasTime ? (timeOnly || isSameDay ? 'time' : 'full') : 'date')}`
  } else if (!timeOnly) {
    const length = splitDurationString(duration)
    if (length) text += ` - ${writeDuration([Math.abs(length[0]), length[1]], locale)}`
  }
  return text
}
