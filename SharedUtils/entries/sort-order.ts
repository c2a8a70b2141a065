/**
 * Orders that people make by hand: each entry holds a number, and one that is put between two others takes their mean.
 * So a move writes one entry only, until two neighbours have no number left between them: then the nearest ones are
 * spread.
 */
import type { ListEntry } from '#contract/entries'

/** Entries that stand in one order. */
export interface SortableRow {
  /** All but the one that is moved, in any order. */
  neighbours(): Iterable<ListEntry>
  orderOf(entry: ListEntry): number
  /** Settles ties as the views do. */
  compare(entry: ListEntry, other: ListEntry): number
  write(entry: ListEntry, order: number): void
  /** How far beyond the last one the next stands. */
  step: number
}

/** The first number of a row. */
const start = 1

/** Great numbers have no room for small steps. */
export const stepFrom = (order: number, step: number): number =>
  order + Math.sign(step) * Math.max(Math.abs(step), Math.abs(order) * 2 * Number.EPSILON)

/**
 * The number with which an entry stands right behind its anchor; without an anchor at an end. The anchor itself may
 * have left the row.
 */
export function makeOrderBehind(
  row: SortableRow,
  anchor: ListEntry | undefined,
  end: 'first' | 'last' = 'first',
): number {
  const direction = end === 'last' && !anchor ? -1 : 1
  let nearest: ListEntry | undefined
  for (const entry of row.neighbours()) {
    if (anchor && row.compare(entry, anchor) <= 0) continue
    if (!nearest || row.compare(entry, nearest) * direction < 0) nearest = entry
  }
  if (!anchor) return nearest ? stepFrom(row.orderOf(nearest), -direction * row.step) : start
  const before = row.orderOf(anchor)
  const behind = nearest && row.orderOf(nearest)
  if (behind === undefined) return stepFrom(before, row.step)
  const mean = (before + behind) / 2
  return mean > before && mean < behind ? mean : spreadAround(row, anchor)
}

/**
 * So many at most keep their distance when one more comes, half of them on each side. Only where more stand at the same
 * number more are moved.
 */
const maxSpread = 100
/** Afterwards there is room for some more between any two. */
const minDistance = 1024 * Number.EPSILON

function spreadAround(row: SortableRow, anchor: ListEntry): number {
  const inOrder = [...row.neighbours()].sort(row.compare)
  const place = inOrder.filter(entry => row.compare(entry, anchor) <= 0).length
  const orderAt = (index: number) => row.orderOf(inOrder[index] as ListEntry)
  for (let reach = maxSpread / 2; ; reach *= 2) {
    const from = Math.max(place - reach, 0)
    const to = Math.min(place + reach, inOrder.length)
    const spread = inOrder.slice(from, to)
    // At the ends of the row there is all the room one needs.
    const lowest = from > 0 ? orderAt(from - 1) : orderAt(0) - spread.length
    const highest = to < inOrder.length ? orderAt(to) : orderAt(inOrder.length - 1) + spread.length
    const distance = (highest - lowest) / (spread.length + 2)
    if (distance <= Math.max(Math.abs(lowest), Math.abs(highest)) * minDistance) continue
    const orderOfNth = (nth: number) => lowest + distance * (nth + 1)
    for (const [index, entry] of spread.entries())
      row.write(entry, orderOfNth(from + index < place ? index : index + 1))
    return orderOfNth(place - from)
  }
}
