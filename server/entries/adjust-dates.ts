/** Moves entries that begin or end before what they wait for allows. Each goes as few days later as will do; nobody goes back. */
import type { AllId } from '#contract/define'
import type { EntryValues, ListEntry } from '#contract/entries'
import { hasAllId, type ListElement } from '#contract/lists'
import type { DependencyType } from '#shared/constants/data-model/fields'
import { toISODateString } from '#shared/dates/days'
import { addToDay, addToMoment, isCalendarUnit, splitDurationString } from '#shared/dates/durations'
import { getEndDate, getStartDate } from '#shared/dates/entry-dates'
import { dayAt, getZone, readMoment, type Zone } from '#shared/dates/zones'
import { elementcategoriesByName, type FieldTypeName } from '#shared/element-categories'
import { findEntry, toValue } from '#shared/entries/rules'
import { updateEntry } from '#shared/entries/update'
import { TavrikError } from '#shared/errors'
import type { Work } from './entry-action'

type Days = { s: number; f: number }

export function adjustDates({ step, sight }: Work, dateElementAllId: AllId, dependencyElementAllId: AllId): void {
  const { listId } = sight.list
  const dates = getField(sight.elements, dateElementAllId, 'Date')
  const dependencies = getField(sight.elements, dependencyElementAllId, 'Dependencies')
  const timezone = step.user?.timezone
  const zone = getZone(timezone)

  const daysOf = (listEntry: ListEntry): Days | undefined => {
    const question = { listEntry, listElement: dates, timezone }
    const [start, end] = [getStartDate(question), getEndDate(question)]
    return start === null || end === null ? undefined : { s: dayAt(zone.wallClock(start)), f: dayAt(zone.wallClock(end)) }
  }
  /** By how many days the entry has to go back for the one that it waits for. */
  const delayFor = (entry: ListEntry, awaited: ListEntry): number => {
    const [own, theirs] = [daysOf(entry), daysOf(awaited)]
    if (!own || !theirs || awaited.deprecated_at) return 0
    const { type = 'sf', lag } = entry[`${dependencies.uuid}_tags`]?.[awaited.uuid] ?? {}
    const [ownEnd, theirEnd] = [...(type as DependencyType)] as [keyof Days, keyof Days]
    // What starts after the end of something starts on the next day.
    const earliest = addLag(theirs[theirEnd], lag) + Number(type === 'sf')
    return Math.max(0, earliest - own[ownEnd])
  }

  const waiting = new Map<string, string[]>()
  for (const { uuid, ...entry } of sight.list.values()) {
    for (const awaited of entry[`${dependencies.uuid}_references`] ?? []) waiting.set(awaited, [...(waiting.get(awaited) ?? []), uuid])
  }
  const todo = new Set([...waiting.values()].flat())
  // Whoever moves makes those look again who wait for him; the walk ends because nobody waits for himself.
  for (const uuid of todo) {
    todo.delete(uuid)
    const entry = findEntry(step, listId, uuid)
    if (!entry || entry.deprecated_at || !sight.sees(entry)) continue
    const delays = (entry[`${dependencies.uuid}_references`] ?? []).map(other => {
      const awaited = findEntry(step, listId, other)
      return awaited ? delayFor(entry, awaited) : 0
    })
    const delay = Math.max(0, ...delays)
    if (delay === 0) continue
    updateEntry(step, { listId, uuid, values: delayed(entry, dates, delay, zone) })
    for (const other of waiting.get(uuid) ?? []) todo.add(other)
  }
}

function getField(elements: readonly ListElement[], allId: AllId, type: FieldTypeName): ListElement {
  const element = elements.find(each => hasAllId(each, allId))
  if (element?.elementcategory !== elementcategoriesByName[type].id) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  return element
}

function addLag(day: number, lag: string | undefined): number {
  const [number, unit] = splitDurationString(lag) ?? [0, 'day' as const]
  return isCalendarUnit(unit) ? (addToDay(day, number, unit) ?? day) : day
}

/** The time of day stays. */
function delayed(entry: ListEntry, { uuid }: ListElement, days: number, zone: Zone): EntryValues {
  const hasTime = entry[`${uuid}_hasTime`]
  const later = (date: string | null | undefined) => {
    const moment = date ? readMoment(date, zone, hasTime) : null
    const moved = moment === null ? null : addToMoment(moment, days, 'day', zone)
    return moved === null ? date : toISODateString({ date: moved, hasTime, timezone: zone.id })
  }
  return { ...toValue(`${uuid}_date`, later(entry[`${uuid}_date`])), ...toValue(`${uuid}_endDate`, later(entry[`${uuid}_endDate`])) }
}
