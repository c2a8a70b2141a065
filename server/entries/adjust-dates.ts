/**
 * Moves entries that begin or end before what they wait for allows. Each goes as few days later as will do; nobody goes
 * back.
 */
import type { AllId } from '#contract/define'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { toISODateString } from '#shared/dates/days'
import { addToMoment } from '#shared/dates/durations'
import { getZone, readMoment, type Zone } from '#shared/dates/zones'
import { findEntry, toValue } from '#shared/entries/rules'
import { getField, makeSchedule } from '#shared/entries/schedule'
import { updateEntry } from '#shared/entries/update'
import type { Work } from './entry-action'

export function adjustDates({ step, sight }: Work, dateElementAllId: AllId, dependencyElementAllId: AllId): void {
  const { listId } = sight.list
  const dates = getField(sight.elements, dateElementAllId, 'Date')
  const dependencies = getField(sight.elements, dependencyElementAllId, 'Dependencies')
  const timezone = step.user?.timezone
  const zone = getZone(timezone)
  const { spareDays } = makeSchedule(dates, dependencies, timezone)

  const waiting = new Map<string, string[]>()
  for (const { uuid, ...entry } of sight.list.values()) {
    for (const awaited of entry[`${dependencies.uuid}_references`] ?? [])
      waiting.set(awaited, [...(waiting.get(awaited) ?? []), uuid])
  }
  const todo = new Set([...waiting.values()].flat())
  // Whoever moves makes those look again who wait for him; the walk ends because nobody waits for himself.
  for (const uuid of todo) {
    todo.delete(uuid)
    const entry = findEntry(step, listId, uuid)
    if (!entry || entry.deprecated_at || !sight.sees(entry)) continue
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
