/** Dates as other services write them. What can't be read stays empty. */
import type { User } from '#contract/users'
import { toISODateString } from '#shared/dates/days'
import { isInCalendar } from '#shared/dates/zones'
import type { ImportedDate } from '../imported-tasks'

/** `YYYY-MM-DD`, or a moment as ISO 8601 has it. */
type WrittenDate = string | null | undefined
const isDay = (written: string) => /^\d{4}-\d\d-\d\d$/.test(written)
const readMoment = (written: WrittenDate): number | undefined => {
  const moment = Date.parse(written ?? '')
  return Number.isNaN(moment) ? undefined : moment
}

const writeMoment = (date: number, hasTime: boolean, timezone: string | null | undefined): ImportedDate | undefined =>
  isInCalendar(date) ? { date: toISODateString({ date, hasTime, timezone: timezone ?? null }), hasTime } : undefined

/** A start without an end counts for nothing: what these services show is when something is due. */
export function readDue(due: WrittenDate, start?: WrittenDate): ImportedDate | undefined {
  const end = readMoment(due)
  if (!due || end === undefined) return undefined
  const hasTime = !isDay(due)
  const write = (moment: number) => writeMoment(moment, hasTime, 'UTC')?.date
  const last = write(end)
  const from = readMoment(start)
  const first = from !== undefined && isDay(start as string) === !hasTime && from < end ? write(from) : undefined
  if (!last) return undefined
  return first ? { date: first, endDate: last, hasTime } : { date: last, hasTime }
}

/** A day that is written as the moment at which it begins, in UTC or where the user is. */
export function readDayOf(moment: WrittenDate, { timezone }: User): ImportedDate | undefined {
  const found = readMoment(moment)
  if (found === undefined) return undefined
  const isMidnight = found % 86_400_000 === 0
  return writeMoment(found, false, isMidnight ? 'UTC' : timezone)
}
