import type { List } from '#contract/lists'
import { toISODateString } from '#shared/dates/days'
import { getZone, readMoment } from '#shared/dates/zones'

/** From when to when a project runs. Lists keep these days among their settings. */
export function periodOf({ settings }: List): { date: string | null; endDate: string | null } {
  const { startDate, endDate } = (settings ?? {}) as { startDate?: string | null; endDate?: string | null }
  return { date: startDate ?? null, endDate: endDate ?? null }
}

/** Both as days, such as "2026-03-05". Some lists hold moments, which are days in the user's time zone. */
export function daysOfPeriod(list: List, timezone: string): { start: string | null; end: string | null } {
  const { date, endDate } = periodOf(list)
  const read = (stored: string | null) => {
    const moment = stored ? readMoment(stored, getZone(timezone), false) : null
    return moment === null ? null : toISODateString({ date: moment, hasTime: false, timezone })
  }
  return { start: read(date), end: read(endDate) }
}
