/** On which days entries lie, and what their dependencies demand of these days. */
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import { hasAllId, type ListElement } from '#contract/lists'
import type { DependencyType } from '#shared/constants/data-model/fields'
import { addToDay, isCalendarUnit, splitDurationString } from '#shared/dates/durations'
import { getEndDate, getStartDate } from '#shared/dates/entry-dates'
import { dayAt, getZone } from '#shared/dates/zones'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'

/** Of the start and of the finish. */
type Days = { s: number; f: number }

export function getField(elements: readonly ListElement[], allId: AllId, type: FieldTypeName): ListElement {
  const element = elements.find(each => hasAllId(each, allId))
  if (element?.elementcategory !== elementcategoriesByName[type].id) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  return element
}

function addLag(day: number, lag: string | undefined): number {
  const [number, unit] = splitDurationString(lag) ?? [0, 'day' as const]
  return isCalendarUnit(unit) ? (addToDay(day, number, unit) ?? day) : day
}

export function makeSchedule(dates: ListElement, dependencies: ListElement, timezone: string | null | undefined) {
  const zone = getZone(timezone)
  function daysOf(listEntry: ListEntry): Days | undefined {
    const question = { listEntry, listElement: dates, timezone }
    const [start, end] = [getStartDate(question), getEndDate(question)]
    return start === null || end === null
      ? undefined
      : { s: dayAt(zone.wallClock(start)), f: dayAt(zone.wallClock(end)) }
  }
  /** How many days the entry lies later than it has to for the one that it waits for; below zero it is too early. */
  function spareDays(entry: ListEntry, awaited: ListEntry): number {
    const [own, theirs] = [daysOf(entry), daysOf(awaited)]
    if (!own || !theirs || awaited.deprecated_at) return Number.POSITIVE_INFINITY
    const { type: given, lag } = entry[`${dependencies.uuid}_tags`]?.[awaited.uuid] ?? {}
    // Stored as somebody sent it.
    const type = typeof given === 'string' && /^[sf]{2}$/.test(given) ? given : 'sf'
    const [ownEnd, theirEnd] = [...(type as DependencyType)] as [keyof Days, keyof Days]
    // What starts after the end of something starts on the next day.
    return own[ownEnd] - addLag(theirs[theirEnd], lag) - Number(type === 'sf')
  }
  return { daysOf, spareDays }
}
