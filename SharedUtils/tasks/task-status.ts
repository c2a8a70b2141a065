/**
 * How urgent a task is. Days are those of the calendar in `timezone`: a task of several days is due on each of them.
 */
import type { ListElement } from '#contract/lists'
import { taskStatus } from '../constants/data-model/fields'
import type { ValueOf } from '../constants/data-model/value-of'
import { getEndDate, getStartDate } from '../dates/entry-dates'
import { dayAt, getZone } from '../dates/zones'
import { isDone, type TaskData } from './tasks'

export type TaskStatus = ValueOf<typeof taskStatus>

/** All dates are moments. */
export function getTaskStatus({
  isDone,
  startDate,
  endDate,
  now,
  timezone,
}: {
  isDone: boolean
  startDate?: number | null
  endDate?: number | null
  now: number
  timezone?: string | null
}): TaskStatus {
  // Comes before any look at the dates, so a finished task is never overdue, nor unscheduled for
  // want of a date.
  if (isDone) return taskStatus.completed
  // Loose on purpose of both null and undefined; a moment of 0 still counts as a date.
  if (startDate == null) return taskStatus.unscheduled
  const zone = getZone(timezone)
  const dayOf = (moment: number) => dayAt(zone.wallClock(moment))
  const today = dayOf(now)
  // Without an end the start day is also the last. Days are compared, not moments: a task of 09:00
  // is still due at 23:00 and overdue from the next midnight.
  if (today > dayOf(endDate ?? startDate)) return taskStatus.overdue
  return today < dayOf(startDate) ? taskStatus.upcoming : taskStatus.dueToday
}

export function getTaskStatusForEntry({
  entry,
  dateElement,
  taskData,
  now,
  timezone,
}: {
  entry: object
  dateElement?: Pick<ListElement, 'uuid'> | null
  taskData?: TaskData | null
  now: number
  timezone?: string | null
}): TaskStatus {
  // Without a date field this stays null or undefined, which is passed on as both dates and ends
  // as unscheduled, unless the task is done.
  const date = dateElement && { listEntry: entry, listElement: dateElement, timezone }
  return getTaskStatus({
    isDone: Boolean(taskData && isDone(entry, taskData)),
    startDate: date && getStartDate(date),
    endDate: date && getEndDate(date),
    now,
    timezone,
  })
}
