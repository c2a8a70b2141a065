/**
 * Moves entries that begin or end before what they wait for allows. Each goes as few days later as will do; nobody goes
 * back.
 */
import { partition } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { getZone } from '../dates/zones'
import type { EntryStep } from './data'
import { orderAwaitedFirst } from './dependencies'
import { findEntries, findEntry, readRules, uuidsOf } from './rules'
import { getField, makeSchedule, moveByDays } from './schedule'
import { getAllChildrenOfListEntry } from './tree'
import { updateEntry } from './update'

interface Plan {
  listId: number
  elements: readonly ListElement[]
  dateElementAllId: AllId
  dependencyElementAllId: AllId
  /** Of the view from which somebody asked. */
  options?: object | undefined
  /** Whether the person may know this entry. */
  sees?: (entry: ListEntry) => boolean
  /** Once so many have moved, the others do when it is done again. What goes along is never left for later. */
  max?: number | undefined
}

/** Whether what lies below an entry goes along, as where somebody drags it. */
export const doSubentriesFollow = (options: object = {}): boolean =>
  'autoAdjustDatesOfSubentries' in options && options.autoAdjustDatesOfSubentries === true

export function adjustDates(
  step: EntryStep,
  { listId, elements, options, sees = () => true, max = Number.POSITIVE_INFINITY, ...fields }: Plan,
): void {
  const dates = getField(elements, fields.dateElementAllId, 'Date')
  const dependencies = getField(elements, fields.dependencyElementAllId, 'Dependencies')
  const tree = doSubentriesFollow(options) ? readRules(step, listId).tree : undefined
  const timezone = step.user?.timezone
  const zone = getZone(timezone)
  const { spareDays } = makeSchedule(dates, dependencies, timezone)

  const awaitedBy = (entry: ListEntry | undefined) => entry?.[`${dependencies.uuid}_references`] ?? []
  const parentsOf = (entry: ListEntry | undefined) => (tree && entry?.[tree.parents]) ?? []
  const isMovable = (entry: ListEntry) => !entry.deprecated_at && sees(entry)
  const waiting = [...(step.entries(listId)?.values() ?? [])].filter(entry => awaitedBy(entry).length)
  // So each is looked at once, however many stand before it, and after it has gone along with those above it.
  const inOrder = orderAwaitedFirst(uuidsOf(waiting), uuid => {
    const entry = findEntry(step, listId, uuid)
    return [...awaitedBy(entry), ...parentsOf(entry).slice(-1)]
  })

  let left = max
  const delayBehind = (entry: ListEntry, awaited: readonly ListEntry[]) =>
    Math.max(0, ...awaited.map(other => -spareDays(entry, other)))
  function move(entry: ListEntry, days: number): void {
    if (!isMovable(entry) || !entry[`${dates.uuid}_date`]) return
    updateEntry(step, { listId, uuid: entry.uuid, values: moveByDays(entry, dates, days, zone) })
    left--
  }
  for (const uuid of inOrder) {
    const entry = findEntry(step, listId, uuid)
    if (!entry || !isMovable(entry)) continue
    const awaited = findEntries(step, listId, awaitedBy(entry))
    // What it waits for below it would go along for ever: behind that it goes alone.
    const [below, elsewhere] = partition(awaited, other => parentsOf(other).includes(uuid))
    const together = delayBehind(entry, elsewhere)
    const alone = delayBehind(entry, below)
    if (together + alone === 0) continue
    if (left <= 0) return
    move(entry, together + alone)
    if (tree && together) for (const each of getAllChildrenOfListEntry(step, tree, entry)) move(each, together)
  }
}
