/** Counts and sums of entries by group. Store and server answer with this one function. */
import type { ListEntry } from '#contract/entries'
import type { EntryGroup, Grouping, GroupKey, GroupSource } from '#contract/entry-groups'
import type { ListElement } from '#contract/lists'
import { getEndDate, getNumberOfSpanningDays, getStartDate } from '../dates/entry-dates'
import { dayAt, dayLength, getZone, writeDay } from '../dates/zones'
import { TavrikError } from '../errors/errors'
import { getTaskStatusForEntry } from '../tasks/task-status'
import { isCategoryDone, type TaskData } from '../tasks/tasks'
import { makeNumbersReader, typeNameOf } from './numbers'
import { findEntries, type ReadableList } from './readable-list'

type ReadKeys = (entry: ListEntry) => readonly GroupKey[]

/** In days from today. */
const lastDayOfWeek = 6
/** Nobody reads a chart with more parts. */
const maxGroups = 50_000
/** Of all entries together, each in every group that it belongs to. Long dates on several levels multiply them. */
const maxPlaces = 10_000_000

const none: ReadKeys = () => []

function readTaskStatus(stageElement: ListElement | undefined): TaskData | null {
  if (!stageElement) return null
  return {
    listElement: stageElement,
    listElementKey: `${stageElement.uuid}_categories` as TaskData['listElementKey'],
    done: stageElement.elementData?.predefinedCategories?.find(isCategoryDone),
  }
}

/** A field that the reader doesn't see, or of another kind, puts an entry into no group. */
function compileGrouping(list: ReadableList, grouping: Grouping, now: number): ReadKeys {
  const find = (id: number | null | undefined) => list.elements.find(element => element.id === id)
  const timezone = list.currentUser?.timezone
  if (grouping.by === 'taskStatus') {
    const taskData = readTaskStatus(find(grouping.stageElementId))
    const dateElement = find(grouping.dateElementId)
    return entry => [getTaskStatusForEntry({ entry, dateElement, taskData, now, timezone }).id]
  }
  const element = find(grouping.elementId)
  if (!element) return none
  const typeName = typeNameOf(element)
  if (grouping.by === 'field') {
    if (typeName !== 'Categories' && typeName !== 'Persons') return none
    const key = `${element.uuid}_${typeName === 'Categories' ? 'categories' : 'persons'}` as keyof ListEntry
    return entry => {
      const ids = entry[key] as readonly number[] | null | undefined
      return ids?.length ? ids : [null]
    }
  }
  if (typeName !== 'Date') return none
  const zone = getZone(timezone)
  const dayOf = (moment: number) => dayAt(zone.wallClock(moment))
  const dateOf = (listEntry: ListEntry) => ({ listEntry, listElement: element, timezone })
  if (grouping.by === 'due') {
    const today = dayOf(now)
    return entry => {
      const start = getStartDate(dateOf(entry))
      if (start === null) return [null]
      const first = dayOf(start)
      const last = dayOf(getEndDate(dateOf(entry)) ?? start)
      return [last < today ? 'overdue' : first <= today + lastDayOfWeek ? 'week' : 'future']
    }
  }
  const [from, to] = [grouping.from, grouping.to].map(day => Date.parse(day) / dayLength) as [number, number]
  return entry => {
    const start = getStartDate(dateOf(entry))
    if (start === null) return []
    const first = dayOf(start)
    const last = Math.min(first + Math.max(getNumberOfSpanningDays(dateOf(entry)), 1) - 1, to)
    const days: string[] = []
    for (let day = Math.max(first, from); day <= last; day++) days.push(writeDay(day))
    return days
  }
}

export function groupEntries(
  list: ReadableList,
  { filter, groupBy = [], sumOf, usually = 0 }: Omit<GroupSource, 'listId'>,
  now: number,
): EntryGroup[] {
  const levels = groupBy.map(grouping => compileGrouping(list, grouping, now))
  const summed = sumOf == null ? undefined : list.elements.find(({ id }) => id === sumOf)
  const readNumbers = summed && makeNumbersReader(summed)
  const groups = new Map<string, EntryGroup>()
  const refuse = () =>
    new TavrikError('API_LIMIT_EXCEEDED', 'These entries fall into too many groups: group them by less')
  let placeCount = 0
  const add = (keys: GroupKey[], amount: number) => {
    const name = JSON.stringify(keys)
    const group = groups.get(name)
    if (group) {
      group.count++
      group.sum += amount
      return
    }
    if (groups.size >= maxGroups) throw refuse()
    groups.set(name, { keys, count: 1, sum: amount })
  }
  // In one order on every side: sums of fractions depend on it.
  for (const entry of findEntries(list, { filter }).slice()) {
    const amount = readNumbers?.([entry])[0] ?? usually
    let places: GroupKey[][] = [[]]
    let parts = 1
    for (const [level, readKeys] of levels.entries()) {
      const keys = readKeys(entry)
      const grouping = groupBy[level]
      if (grouping?.by === 'field' && grouping.isShared) parts *= Math.max(keys.length, 1)
      if (places.length * keys.length > maxGroups) throw refuse()
      places = places.flatMap(place => keys.map(key => [...place, key]))
    }
    placeCount += places.length
    if (placeCount > maxPlaces) throw refuse()
    for (const place of places) add(place, amount / parts)
  }
  return [...groups.values()]
}
