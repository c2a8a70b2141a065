import { getLocale } from '#client/core'
import { differenceInCalendarDays } from '#shared/dates/days'
import { formatDateTime, getDateFormat } from '#shared/dates/display'
import { getUniversalDateTime } from '#shared/dates/zones'
import type { CellContext } from '../field-view'

/** So many days around today have words of their own. */
const nearDays = 6

/** "Yesterday 14:05", further away the date as this person writes it. */
export function getHumanizedDate(
  date: string | null | undefined,
  { settings, timezone, now$ }: Pick<CellContext, 'settings' | 'timezone' | 'now$'>,
): string {
  const read = getUniversalDateTime({ timezone })
  const moment = date ? read(date) : null
  const now = read(now$.getValue())
  if (!moment || !now) return ''
  const days = differenceInCalendarDays(moment, now)
  const isNear = Math.abs(days) <= nearDays
  const day = isNear
    ? new Intl.RelativeTimeFormat(getLocale(), { numeric: 'auto' }).format(days, 'day')
    : formatDateTime(moment, getDateFormat('date', settings))
  return `${day.charAt(0).toUpperCase()}${day.slice(1)} ${formatDateTime(moment, getDateFormat('time', settings))}`
}
