/** The events of one week: bars for those of several days, and the others by their day. */
import type { CalendarEvent } from '../engine/calendar-event'
import { countRows, type InRows, placeInRows } from '../engine/layout'

/**
 * An event cut to the days shown. The two flags keep what the cut has taken away: that it began
 * earlier or ends later.
 */
export interface Bar {
  event: CalendarEvent
  /** Days of this week, from 0 to 6. */
  first: number
  last: number
  isFromBefore: boolean
  goesOn: boolean
}
export interface WeekLayout {
  bars: InRows<Bar>[]
  days: readonly { day: number; rows: number; events: readonly CalendarEvent[] }[]
}

/**
 * With days 100 to 106, an event from 98 to 103 gets first 0 and last 3 and is from before. The
 * event has to touch the days; otherwise first would come after last.
 */
export const toBar = (event: CalendarEvent, firstDay: number, lastDay: number): Bar => ({
  event,
  first: Math.max(event.startDay, firstDay) - firstDay,
  last: Math.min(event.endDay, lastDay) - firstDay,
  isFromBefore: event.startDay < firstDay,
  goesOn: event.endDay > lastDay,
})

/**
 * An event of one day goes to its day with or without a time. Sorting leaves the given events as
 * they are, since filter() has made a new array.
 */
export function layoutWeek(events: readonly CalendarEvent[], firstDay: number): WeekLayout {
  const lastDay = firstDay + 6
  const inWeek = events.filter(({ startDay, endDay }) => startDay <= lastDay && endDay >= firstDay)
  const bars = placeInRows(
    inWeek.filter(({ startDay, endDay }) => endDay > startDay).map(event => toBar(event, firstDay, lastDay)),
  )
  return {
    bars,
    days: Array.from({ length: 7 }, (_, index) => ({
      day: firstDay + index,
      rows: countRows(bars, index),
      events: inWeek
        .filter(({ startDay, endDay }) => startDay === endDay && startDay === firstDay + index)
        .sort((a, b) => a.startDate - b.startDate),
    })),
  }
}
