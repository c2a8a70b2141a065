import type { DateEditResult } from '#client/controls'

type Compared = { readonly [Key in keyof DateEditResult]?: unknown }
const keys = ['date', 'hasTime', 'endDate', 'duration', 'reminder'] as const
const isDateTime = (value: unknown): value is Temporal.ZonedDateTime => value instanceof Temporal.ZonedDateTime

/** Whether a result says what was there before: to the minute with a time, else to the day. A new reminder never does. */
export function isSameResult(result: DateEditResult, before: Compared): boolean {
  const isSameDate = (one: Temporal.ZonedDateTime, other: Temporal.ZonedDateTime) => {
    if (!result.hasTime) return one.toPlainDate().equals(other.withTimeZone(one.timeZoneId).toPlainDate())
    const minuteOf = ({ epochMilliseconds }: Temporal.ZonedDateTime) => Math.floor(epochMilliseconds / 60_000)
    return minuteOf(one) === minuteOf(other)
  }
  return keys.every(key => {
    const one = result[key]
    const other = before[key]
    // Not every caller has all of them.
    return isDateTime(one) && isDateTime(other) ? isSameDate(one, other) : (one ?? null) === (other ?? null)
  })
}
