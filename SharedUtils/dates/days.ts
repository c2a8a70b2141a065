import { validateParameters } from '../utils/validate'
import { dayAt, getZone, writeDay } from './zones'

const isDateTime = (value: unknown) => value instanceof Temporal.ZonedDateTime
const twoDates = { dateLeft: { customCheck: isDateTime }, dateRight: { customCheck: isDateTime } } as const

/**
 * Days of the calendar from the right date to the left one, each taken where it is lived. Clock changes don't count.
 */
export function differenceInCalendarDays(dateLeft: Temporal.ZonedDateTime, dateRight: Temporal.ZonedDateTime): number {
  validateParameters({ dateLeft, dateRight }, twoDates)
  return dateRight.toPlainDate().until(dateLeft.toPlainDate()).days
}

/**
 * How dates are stored and sent: with a time the moment in UTC, without one the day that this device shows, or
 * `timezone` does.
 */
export function toISODateString({
  date,
  hasTime,
  timezone,
}: {
  date: Date | number
  hasTime?: boolean | null
  timezone?: string | null
}): string {
  if (hasTime) return new Date(date).toISOString()
  return writeDay(dayAt(getZone(timezone).wallClock(Number(date))))
}
