/** On which days entries lie, and what their dependencies demand of these days. */
import type { AllId } from '#contract/define'
import type { EntryValues, ListEntry } from '#contract/entries'
import { hasAllId, type ListElement } from '#contract/lists'
import { type DependencyType, dependencyTypes } from '../constants/data-model/fields'
import { toISODateString } from '../dates/days'
import { addToDay, addToMoment, isCalendarUnit, splitDurationString } from '../dates/durations'
import { getEndDate, getStartDate } from '../dates/entry-dates'
import { dayAt, getZone, readMoment, type Zone } from '../dates/zones'
import { elementcategoriesByName, type FieldTypeName } from '../elements/element-categories'
import { TavrikError } from '../errors/errors'
import { toValue } from './rules'

/** Of the start and of the finish. */
export type DependencyDays = { s: number; f: number }

export function getField(elements: readonly ListElement[], allId: AllId, type: FieldTypeName): ListElement {
  const element = elements.find(each => hasAllId(each, allId))
  if (element?.elementcategory !== elementcategoriesByName[type].id) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  return element
}

function addLag(day: number, lag: string | undefined): number {
  const [number, unit] = splitDurationString(lag) ?? [0, 'day' as const]
  return isCalendarUnit(unit) ? (addToDay(day, number, unit) ?? day) : day
}

/** What holds where nobody said anything: it starts when the other one is finished. */
export const getDefaultDependencyTag = (): { type: DependencyType; lag: string } => ({ type: 'sf', lag: '0 days' })
/** In days. What starts after the end of something starts on the next day. */
export const getMinDiffForDependencyType = (type: DependencyType): number => Number(type === 'sf')

/** Stored as somebody sent it. */
export function getDependencyType(entry: ListEntry, dependencies: Pick<ListElement, 'uuid'>, awaitedUuid: string) {
  const type = entry[`${dependencies.uuid}_tags`]?.[awaitedUuid]?.type
  return typeof type === 'string' && Object.hasOwn(dependencyTypes, type)
    ? (type as DependencyType)
    : getDefaultDependencyTag().type
}

export function makeSchedule(
  dates: Pick<ListElement, 'uuid'>,
  dependencies: Pick<ListElement, 'uuid'>,
  timezone: string | null | undefined,
) {
  const zone = getZone(timezone)
  function daysOf(listEntry: ListEntry): DependencyDays | undefined {
    const question = { listEntry, listElement: dates, timezone }
    const start = getStartDate(question)
    const end = getEndDate(question)
    return start === null || end === null
      ? undefined
      : { s: dayAt(zone.wallClock(start)), f: dayAt(zone.wallClock(end)) }
  }
  /**
   * How many days the entry lies later than it has to for the one that it waits for; below zero it is too early. A
   * screen can ask for other days than the stored ones, while somebody moves them.
   */
  function spareDays(
    entry: ListEntry,
    awaited: ListEntry,
    own: DependencyDays | undefined = daysOf(entry),
    theirs: DependencyDays | undefined = daysOf(awaited),
  ): number {
    if (!own || !theirs || awaited.deprecated_at) return Number.POSITIVE_INFINITY
    const { lag } = entry[`${dependencies.uuid}_tags`]?.[awaited.uuid] ?? {}
    const type = getDependencyType(entry, dependencies, awaited.uuid)
    const [ownEnd, theirEnd] = [...type] as [keyof DependencyDays, keyof DependencyDays]
    return own[ownEnd] - addLag(theirs[theirEnd], lag) - getMinDiffForDependencyType(type)
  }
  return { daysOf, spareDays }
}

/** The time of day stays. */
export function moveByDays(
  entry: ListEntry,
  { uuid }: Pick<ListElement, 'uuid'>,
  days: number,
  zone: Zone,
): EntryValues {
  const hasTime = entry[`${uuid}_hasTime`]
  const move = (date: string | null | undefined) => {
    const moment = date ? readMoment(date, zone, hasTime) : null
    const moved = moment === null ? null : addToMoment(moment, days, 'day', zone)
    return moved === null ? date : toISODateString({ date: moved, hasTime, timezone: zone.id })
  }
  return {
    ...toValue(`${uuid}_date`, move(entry[`${uuid}_date`])),
    ...toValue(`${uuid}_endDate`, move(entry[`${uuid}_endDate`])),
  }
}
