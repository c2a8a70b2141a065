/** What differs between two states of the same long list. */
import type { ListEntry } from '#contract/entries'

export interface EntryChanges {
  /** As they were. */
  removed: readonly ListEntry[]
  /** As they are. */
  added: readonly ListEntry[]
}

/** Nothing where too much differs to be worth telling. Entries that did not change are the same records in both. */
export function findChanges(before: readonly ListEntry[], after: readonly ListEntry[]): EntryChanges | null {
  const most = Math.max(100, after.length / 20)
  if (Math.abs(before.length - after.length) > most) return null
  let start = 0
  while (start < before.length && before[start] === after[start]) start++
  let [endBefore, endAfter] = [before.length, after.length]
  while (endBefore > start && endAfter > start && before[endBefore - 1] === after[endAfter - 1]) {
    endBefore--
    endAfter--
  }
  // One that was moved far pushes all between: those are in both parts.
  const partBefore = before.slice(start, endBefore)
  const partAfter = after.slice(start, endAfter)
  if (partBefore.length + partAfter.length <= 2) return { removed: partBefore, added: partAfter }
  const known = new Set(partBefore)
  const present = new Set(partAfter)
  const removed = partBefore.filter(entry => !present.has(entry))
  const added = partAfter.filter(entry => !known.has(entry))
  return removed.length + added.length > most ? null : { removed, added }
}
