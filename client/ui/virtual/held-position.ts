/** Keeps in place what people look at while rows above it come, go or grow. */
import { batch, peek } from '#client/core'
import { findRowNear, type RowSource } from './row-source'
import type { VirtualScrollerLogic } from './virtual-scroller-logic'

/** So many of the rows in sight are asked where they went: one or two of them may have been moved away on purpose. */
const asked = 6

interface InSight {
  key: string
  index: number
  offset: number
}

export interface HeldPosition<T> {
  scroller: VirtualScrollerLogic
  getRows(): RowSource<T>
  /** Of the rows that stand still over the others. */
  frozenHeight?: number
  /** The row that somebody types in. It stays in place before all others, also at the top of the list. */
  findKeyInUse(): string | undefined
}

/** Makes a change to rows or heights, and scrolls by as much as it has moved what is in sight. */
export function holdPosition<T>(
  { scroller, getRows, frozenHeight = 0, findKeyInUse }: HeldPosition<T>,
  change: () => void,
): void {
  const top = peek(scroller.scrollTop$)
  const before = getRows()
  const inUse = findInSight(findKeyInUse())
  const others = top > 0 && !inUse ? rowsInSight() : []

  function findInSight(key: string | undefined): InSight | undefined {
    if (key === undefined) return undefined
    const index = findRowNear(before, key, scroller.getRowIndex(top + frozenHeight) ?? 0)
    const offset = scroller.getOffsetY(index)
    const isSeen =
      index >= 0 &&
      offset + scroller.getOffsetY(index + 1, index) > top &&
      offset < top + peek(scroller.viewportHeight$)
    return isSeen ? { key, index, offset } : undefined
  }
  /** From the first whose upper edge is in sight: one that is cut there may grow without moving what lies below it. */
  function rowsInSight(): InSight[] {
    const first = scroller.getRowIndex(top + frozenHeight) ?? 0
    const seen: InSight[] = []
    for (let index = first; index < first + asked && index < before.length; index++) {
      const row = before.at(index)
      const offset = scroller.getOffsetY(index)
      if (offset >= top + peek(scroller.viewportHeight$)) break
      if (row !== undefined) seen.push({ key: before.keyOf(row), index, offset })
    }
    const [cut] = seen
    return cut && seen.length > 1 && cut.offset < top + frozenHeight ? [...seen.slice(1), cut] : seen
  }

  batch(() => {
    change()
    const rows = getRows()
    const shiftOf = ({ key, index, offset }: InSight) => {
      const place = findRowNear(rows, key, Math.min(index, rows.length))
      return place < 0 ? undefined : scroller.getOffsetY(place) - offset
    }
    const shift = inUse
      ? shiftOf(inUse)
      : rows === before
        ? others.slice(0, 1).map(shiftOf)[0]
        : agreedShift(others.map(shiftOf))
    if (shift) scroller.scrollTop$.setValue(top + shift)
  })
}

/** That of the first two neighbours that went the same way. Where none did, all was sorted anew. */
function agreedShift(shifts: readonly (number | undefined)[]): number | undefined {
  const known = shifts.filter(shift => shift !== undefined)
  return known.length === 1 ? known[0] : known.find((shift, index) => shift === known[index + 1])
}
