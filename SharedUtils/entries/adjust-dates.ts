/**
 * Moves entries that begin or end before what they wait for allows. Each goes as few days later as will do; nobody goes
 * back.
 */
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { getZone } from '../dates/zones'
import type { EntryStep } from './data'
import { orderAwaitedFirst } from './dependencies'
import { findEntry, uuidsOf } from './rules'
import { getField, makeSchedule, moveByDays } from './schedule'
import { updateEntry } from './update'

interface Plan {
  listId: number
  elements: readonly ListElement[]
  dateElementAllId: AllId
  dependencyElementAllId: AllId
  /** Whether the person may know this entry. */
  sees?: (entry: ListEntry) => boolean
  /** So many move; the others when it is done again. */
  max?: number | undefined
}

export function adjustDates(
  step: EntryStep,
  { listId, elements, sees = () => true, max = Number.POSITIVE_INFINITY, ...fields }: Plan,
): void {
  const dates = getField(elements, fields.dateElementAllId, 'Date')
  const dependencies = getField(elements, fields.dependencyElementAllId, 'Dependencies')
  const timezone = step.user?.timezone
  const zone = getZone(timezone)
  const { spareDays } = makeSchedule(dates, dependencies, timezone)

  const awaitedBy = (entry: ListEntry | undefined) => entry?.[`${dependencies.uuid}_references`] ?? []
  const waiting = [...(step.entries(listId)?.values() ?? [])].filter(entry => awaitedBy(entry).length)
  // So each moves once, however many stand before it.
  const inOrder = orderAwaitedFirst(uuidsOf(waiting), uuid => awaitedBy(findEntry(step, listId, uuid)))
  let left = max
  for (const uuid of inOrder) {
    const entry = findEntry(step, listId, uuid)
    if (!entry || entry.deprecated_at || !sees(entry)) continue
    const delays = awaitedBy(entry).map(other => {
      const awaited = findEntry(step, listId, other)
      return awaited ? -spareDays(entry, awaited) : 0
    })
    const delay = Math.max(0, ...delays)
    if (delay === 0) continue
    if (left-- === 0) return
    updateEntry(step, { listId, uuid, values: moveByDays(entry, dates, delay, zone) })
  }
}
