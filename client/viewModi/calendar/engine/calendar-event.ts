/** What a calendar draws: an entry, a computed occurrence of one that repeats, or an event of a calendar elsewhere. */
import { getUniqueKeyForVirtualOccurrence, isVirtualOccurrence } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { CalendarSource } from '#contract/global-entries'
import type { ListElement } from '#contract/lists'
import { type DateValue, dateValueOf, endOf, findTouchedDays, startOf } from '#shared/dates/entry-dates'
import type { Zone } from '#shared/dates/zones'
import type { ExternalEvent } from '#shared/views/external-calendars'

/** Times are moments; days count from 1970 in the reader's zone, the last one included. */
export interface EventSpan {
  startDate: number
  endDate: number
  startDay: number
  endDay: number
  hasTime: boolean
}
export interface EntryEvent extends EventSpan {
  key: string
  isExternal: false
  listEntry: ListEntry
  /** The field that places it. */
  dateElement: ListElement
  isVirtualOccurrence: boolean
  color: string | null
}
export interface ExternalCalendarEvent extends EventSpan {
  key: string
  isExternal: true
  externalEvent: ExternalEvent
}
export type CalendarEvent = EntryEvent | ExternalCalendarEvent

export const keyOfEntry = (entry: ListEntry): string =>
  isVirtualOccurrence(entry) ? getUniqueKeyForVirtualOccurrence(entry) : entry.uuid

export function spanBetween(startDate: number, end: number, hasTime: boolean, zone: Zone): EventSpan {
  const { firstDay, lastDay } = findTouchedDays(startDate, end, hasTime, zone)
  return { startDate, endDate: Math.max(startDate, end), hasTime, startDay: firstDay, endDay: lastDay }
}
export function spanOfValue(value: DateValue, zone: Zone): EventSpan | null {
  const start = startOf(value, zone)
  return start === null ? null : spanBetween(start, endOf(value, zone) ?? start, value.hasTime === true, zone)
}

/** Drawn as a box in the hours; all else is a bar over its days. */
export const isTimedInOneDay = ({ hasTime, startDay, endDay }: EventSpan): boolean => hasTime && startDay === endDay

export interface PlacedSource {
  source: Pick<CalendarSource, 'listId' | 'dateElementId' | 'color'>
  dateElement: ListElement
  /** Another source shows the same list by another date. */
  isOneOfMany: boolean
}

export function keyOfEvent(
  listEntry: ListEntry,
  { dateElement, isOneOfMany }: Pick<PlacedSource, 'dateElement' | 'isOneOfMany'>,
): string {
  const key = keyOfEntry(listEntry)
  return isOneOfMany ? `${key} ${dateElement.id}` : key
}

/** Nothing for an entry without that date. */
export function eventOfEntry(
  listEntry: ListEntry,
  { source, dateElement, isOneOfMany }: PlacedSource,
  zone: Zone,
): EntryEvent | undefined {
  const span = spanOfValue(dateValueOf({ listEntry, listElement: dateElement }), zone)
  if (!span) return undefined
  return {
    ...span,
    isExternal: false,
    listEntry,
    dateElement,
    key: keyOfEvent(listEntry, { dateElement, isOneOfMany }),
    isVirtualOccurrence: isVirtualOccurrence(listEntry),
    color: source.color ?? null,
  }
}
