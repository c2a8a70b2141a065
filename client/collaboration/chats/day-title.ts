import { getLocale, text } from '#client/core'
import { getUniversalDateTime } from '#shared/dates/zones'

/** "Yesterday", "Tue 12 March", and the year only where it is another one. */
export function describeDay(day: string, timezone: string): string {
  const date = Temporal.PlainDate.from(day)
  const today = getUniversalDateTime({ timezone })().toPlainDate()
  const { days } = today.until(date)
  if (days === 0) return text('CHATS.TODAY')
  if (days === -1) return text('CHATS.YESTERDAY')
  if (days === 1) return text('CHATS.TOMORROW')
  return date.toLocaleString(getLocale(), {
    weekday: 'short',
    day: 'numeric',
    month: 'long',
    ...(date.year !== today.year && { year: 'numeric' }),
  })
}
