/** What a drag over a grid means for the date that is dragged, or drawn. Reads no screen and no store. */
import { type DateChange, type DateEdge, minuteLength } from '#shared/dates/change-date'
import { dayLength, type Zone } from '#shared/dates/zones'
import { type EventSpan, isTimedInOneDay } from '../engine/calendar-event'

export interface GridPlace {
  /** Since 1970. */
  day: number
  /** From midnight, in steps of `minuteStep`. Absent where only days count. */
  minute?: number
}
export type Pull = 'move' | DateEdge

export const minuteStep = 15
const minutesInDay = 1440
/** Of a new entry, until it is drawn longer. */
const newMinutes = 30

export function planDrag(dragged: EventSpan, pull: Pull, from: GridPlace, to: GridPlace, zone: Zone): DateChange {
  const days = to.day - from.day
  const minuteOf = (moment: number) => (zone.wallClock(moment) - dragged.startDay * dayLength) / minuteLength
  const start = minuteOf(dragged.startDate)
  if (pull !== 'move') {
    if (to.minute === undefined || !isTimedInOneDay(dragged)) return { type: 'stretch', edge: pull, days }
    const end = dragged.endDate > dragged.startDate ? minuteOf(dragged.endDate) : start + 60
    const earliest = (Math.floor(start / minuteStep) + 2) * minuteStep
    const latest = (Math.ceil(end / minuteStep) - 2) * minuteStep
    const minute = pull === 'start' ? Math.max(0, Math.min(to.minute, latest)) : Math.max(to.minute, earliest)
    return { type: 'stretchToTime', edge: pull, day: dragged.startDay, minute }
  }
  if (to.minute === undefined)
    return from.minute === undefined ? { type: 'move', days } : { type: 'moveToDay', day: dragged.startDay + days }
  const last = minutesInDay - minuteStep
  if (from.minute === undefined) return { type: 'moveToTime', day: to.day, minute: Math.min(to.minute, last) }
  const minute = Math.max(0, Math.min(start + to.minute - from.minute, last))
  return { type: 'moveToTime', day: dragged.startDay + days, minute }
}

/** An entry that comes from beside the calendar. One that has a date keeps its time of day on another day. */
export function planArrival(arriving: EventSpan | null, { day, minute }: GridPlace): DateChange {
  if (minute !== undefined) return { type: 'moveToTime', day, minute: Math.min(minute, minutesInDay - minuteStep) }
  return arriving ? { type: 'move', days: day - arriving.startDay } : { type: 'moveToDay', day }
}

export interface DrawnDates {
  firstDay: number
  lastDay: number
  /** Of the only day. */
  minutes?: { start: number; end: number }
}

/** From the pressed place in either direction. */
export function planNew(from: GridPlace, to: GridPlace): DrawnDates {
  if (from.minute === undefined) return { firstDay: Math.min(from.day, to.day), lastDay: Math.max(from.day, to.day) }
  const way = (to.minute ?? from.minute) - from.minute
  const start = way <= -newMinutes ? from.minute + way : from.minute
  const end = way <= -newMinutes ? from.minute : from.minute + Math.max(way, newMinutes)
  return { firstDay: from.day, lastDay: from.day, minutes: { start, end: Math.min(end, minutesInDay) } }
}
