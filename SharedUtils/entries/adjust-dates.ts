/**
 * Moves entries that begin or end before what they wait for allows. Each goes as few days later as will do; nobody goes
 * back.
 */
import type { AllId } from '#contract/define'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { toISODateString } from '../dates/days'
import { addToMoment } from '../dates/durations'
import { getZone, readMoment, type Zone } from '../dates/zones'
import type { EntryStep } from './data'
import { findEntry, toValue } from './rules'
import { getField, makeSchedule } from './schedule'
import { updateEntry } from './update'

interface Plan {
  listId: number
  elements: readonly ListElement[]
  dateElementAllId: AllId
  dependencyElementAllId: AllId
  /** Whether the person may know this entry. */
  sees?: (entry: ListEntry) => boolean
}

export function adjustDates(step: EntryStep, { listId, elements, sees = () => true, ...fields }: Plan): void {
  const dates = getField(elements, fields.dateElementAllId, 'Date')
  const dependencies = getField(elements, fields.dependencyElementAllId, 'Dependencies')
  const timezone = step.user?.timezone
  const zone = getZone(timezone)
  const { spareDays } = makeSchedule(dates, dependencies, timezone)

  const waiting = new Map<string, string[]>()
  for (const { uuid, ...entry } of step.entries(listId)?.values() ?? []) {
    for (const awaited of entry[`${dependencies.uuid}_references`] ?? []) {
      const others = waiting.get(awaited)
      if (others) others.push(uuid)
      else waiting.set(awaited, [uuid])
    }
  }
  const todo = new Set([...waiting.values()].flat())
  // Whoever moves makes those look again who wait for them; the walk ends because nobody waits for themselves.
  for (const uuid of todo) {
    todo.delete(uuid)
    const entry = findEntry(step, listId, uuid)
    if (!entry || entry.deprecated_at || !sees(entry)) continue
    const delays = (entry[`${dependencies.uuid}_references`] ?? []).map(other => {
      const awaited = findEntry(step, listId, other)
      return awaited ? -spareDays(entry, awaited) : 0
    })
    const delay = Math.max(0, ...delays)
    if (delay === 0) continue
    updateEntry(step, { listId, uuid, values: delayed(entry, dates, delay, zone) })
    for (const other of waiting.get(uuid) ?? []) todo.add(other)
  }
}

/** The time of day stays. */
function delayed(entry: ListEntry, { uuid }: ListElement, days: number, zone: Zone): EntryValues {
  const hasTime = entry[`${uuid}_hasTime`]
  const later = (date: string | null | undefined) => {
    const moment = date ? readMoment(date, zone, hasTime) : null
    const moved = moment === null ? null : addToMoment(moment, days, 'day', zone)
    return moved === null ? date : toISODateString({ date: moved, hasTime, timezone: zone.id })
  }
  return {
    ...toValue(`${uuid}_date`, later(entry[`${uuid}_date`])),
    ...toValue(`${uuid}_endDate`, later(entry[`${uuid}_endDate`])),
  }
}
