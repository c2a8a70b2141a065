/**
 * The order that people make by hand: each entry holds a number, and an entry between two others takes their mean.
 * So a move writes one entry only, until two neighbours have no number left between them: then the nearest ones are spread.
 */
import { type ListEntry, sortOrderOf } from '#contract/entries'
import { listEntryReorderConfig } from '../formats/entries'
import { compareHeld } from '../sorting/held-order'
import type { EntryData, EntryStep } from './data'
import { getEntry, writeEntry } from './rules'

const { step, defaultStart } = listEntryReorderConfig

/** A number a step further. Great numbers have no room for small steps. */
export const stepFrom = (order: number, direction: 1 | -1, length: number = step): number =>
  order + direction * Math.max(length, Math.abs(order) * 2 * Number.EPSILON)

/** The ends of all that the list ever held. Undefined when no entry has a number. */
export function findOutermostOrders(data: EntryData, listId: number): { lowest: number; highest: number } | undefined {
  let [lowest, highest] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const entry of data.entries(listId)?.values() ?? []) {
    const order = sortOrderOf(entry)
    if (!order) continue
    lowest = Math.min(lowest, order)
    highest = Math.max(highest, order)
  }
  return lowest > highest ? undefined : { lowest, highest }
}

/** Undefined when the two have no number left between them. */
export function findOrderBetween(before: number, behind: number): number | undefined {
  const mean = (before + behind) / 2
  return mean > before && mean < behind ? mean : undefined
}

/** How many keep their distance when one more comes: half of them on each side. Only where more stand at the very same number, more move. */
const mostSpread = 100
/** After spreading there is room for some more between any two. */
const room = 1024 * Number.EPSILON

/** Makes room at a place in a row of ascending numbers. Answers with the new numbers from `from` on, that of the new one among them. */
export function spreadOrders(orders: readonly number[], place: number): { from: number; spread: number[] } {
  for (let reach = mostSpread / 2; ; reach *= 2) {
    const [from, to] = [Math.max(place - reach, 0), Math.min(place + reach, orders.length)]
    const count = to - from + 1
    const lowest = orders[from - 1] ?? (orders[0] ?? 0) - count
    const highest = orders[to] ?? (orders.at(-1) ?? 0) + count
    const distance = (highest - lowest) / (count + 1)
    if (distance <= Math.max(Math.abs(lowest), Math.abs(highest)) * room) continue
    return { from, spread: Array.from({ length: count }, (_, index) => lowest + distance * (index + 1)) }
  }
}

const compareOrder = (entry: ListEntry, other: ListEntry) => sortOrderOf(entry) - sortOrderOf(other) || compareHeld(entry, other)

export interface Place {
  /** The entry to stand right behind; without one it goes to an end of the list. */
  beforeAnchorUuid?: string | null
  shouldBeLastInGroup?: boolean
}

/** The number with which an entry stands at a place. Archived entries are no neighbours, but one can still be the anchor of an undo. */
export function makeOrderAt(step: EntryStep, listId: number, moved: string, { beforeAnchorUuid, shouldBeLastInGroup = false }: Place): number {
  const anchor = beforeAnchorUuid ? getEntry(step, listId, beforeAnchorUuid) : undefined
  const direction = shouldBeLastInGroup && !anchor ? 1 : -1
  let nearest: ListEntry | undefined
  for (const entry of step.entries(listId)?.values() ?? []) {
    if (entry.deprecated_at || entry.uuid === moved || (anchor && compareOrder(entry, anchor) <= 0)) continue
    if (!nearest || compareOrder(entry, nearest) * direction > 0) nearest = entry
  }
  if (!anchor) return nearest ? stepFrom(sortOrderOf(nearest), direction) : defaultStart
  if (!nearest) return stepFrom(sortOrderOf(anchor), 1)
  return findOrderBetween(sortOrderOf(anchor), sortOrderOf(nearest)) ?? spreadAround(step, listId, moved, anchor)
}

function spreadAround(step: EntryStep, listId: number, moved: string, anchor: ListEntry): number {
  const neighbours = [...(step.entries(listId)?.values() ?? [])].filter(({ uuid, deprecated_at }) => uuid !== moved && !deprecated_at).sort(compareOrder)
  const place = neighbours.filter(entry => compareOrder(entry, anchor) <= 0).length
  const { from, spread } = spreadOrders(neighbours.map(sortOrderOf), place)
  const [order] = spread.splice(place - from, 1) as [number]
  for (const [index, sortOrder] of spread.entries()) writeEntry(step, neighbours[from + index] as ListEntry, { sortOrder })
  return order
}
