/**
 * The entries of one cell in their order, of which only some stretches are loaded. Says where an entry belongs that
 * somebody has just changed, as far as what is loaded can tell.
 *
 * Always true: stretches lie in order, touch neither each other nor the end of the cell, and hold every entry that
 * belongs between their first and last one.
 */
import type { LoadedRows } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { EntryOrder } from '#shared/sorting/entry-order'

interface Stretch {
  start: number
  entries: readonly ListEntry[]
}
const endOf = ({ start, entries }: Stretch) => start + entries.length

export interface SparseEntries extends LoadedRows<ListEntry> {
  readonly stretches: readonly Stretch[]
}

/** Joins those that touch. */
function joined(stretches: readonly Stretch[]): Stretch[] {
  const result: Stretch[] = []
  for (const stretch of stretches) {
    const last = result.at(-1)
    if (!stretch.entries.length) continue
    if (last && endOf(last) === stretch.start)
      result[result.length - 1] = { start: last.start, entries: [...last.entries, ...stretch.entries] }
    else result.push(stretch)
  }
  return result
}

function make(total: number, given: readonly Stretch[]): SparseEntries {
  const stretches = joined(given)
  return {
    total,
    stretches,
    at(index) {
      const stretch = stretches.findLast(({ start }) => start <= index)
      return stretch?.entries[index - stretch.start]
    },
    placeOf(uuid) {
      for (const { start, entries } of stretches) {
        const place = entries.findIndex(entry => entry.uuid === uuid)
        if (place >= 0) return start + place
      }
      return -1
    },
  }
}

export const noEntries = (total = 0): SparseEntries => make(total, [])

/** What was loaded of a cell with so many entries, beside what is known already. */
export function withLoaded(held: SparseEntries, loaded: Stretch, total: number): SparseEntries {
  const end = endOf(loaded)
  const uuids = new Set(loaded.entries.map(({ uuid }) => uuid))
  const others = held.stretches.flatMap((stretch): Stretch[] => {
    const before = stretch.entries.slice(0, Math.max(0, loaded.start - stretch.start))
    const after = stretch.entries.slice(Math.max(0, end - stretch.start))
    return [
      { start: stretch.start, entries: before },
      { start: Math.max(end, stretch.start), entries: after },
    ]
  })
  // An entry at two places: the cell has changed since the others were loaded.
  const fitting =
    total === held.total ? others.filter(({ entries }) => !entries.some(({ uuid }) => uuids.has(uuid))) : []
  return make(
    Math.max(total, end),
    [...fitting, loaded].sort((one, other) => one.start - other.start),
  )
}

export function without(held: SparseEntries, uuid: string): SparseEntries {
  const place = held.placeOf(uuid)
  if (place < 0) return held
  return make(
    held.total - 1,
    held.stretches.map(({ start, entries }) =>
      start > place
        ? { start: start - 1, entries }
        : { start, entries: place < start + entries.length ? entries.toSpliced(place - start, 1) : entries },
    ),
  )
}

/**
 * With an entry that is not among the loaded ones. `isNew`: it was not in the cell at all, so that there is one more.
 * Between two stretches nobody can say its place; then it is not loaded. Nothing when it may have been there already.
 */
export function withEntry(
  held: SparseEntries,
  entry: ListEntry,
  { order, isNew }: { order: EntryOrder; isNew: boolean },
): SparseEntries | undefined {
  const { stretches, total } = held
  const next = stretches.findIndex(({ entries }) => order.compare(entry, entries.at(-1) as ListEntry) < 0)
  const index = next < 0 ? stretches.length : next
  const before = stretches[index - 1]
  const at = stretches[index]
  const moveOn = (rest: readonly Stretch[]) => rest.map(({ start, entries }) => ({ start: start + 1, entries }))
  const insert = (into: number, place: number): SparseEntries => {
    const { start, entries } = stretches[into] as Stretch
    const grown = { start, entries: entries.toSpliced(place, 0, entry) }
    return make(total + 1, [...stretches.slice(0, into), grown, ...moveOn(stretches.slice(into + 1))])
  }
  if (at) {
    const place = order.findPlace(at.entries, entry)
    if (place > 0 || at.start === 0) return insert(index, place)
  } else if (before && endOf(before) === total) return insert(index - 1, before.entries.length)
  else if (total === 0) return make(1, [{ start: 0, entries: [entry] }])
  return isNew ? make(total + 1, [...stretches.slice(0, index), ...moveOn(stretches.slice(index))]) : undefined
}

/**
 * With some that were not counted. Where others are not loaded, these stand behind all: whoever loads them counts as the
 * server does.
 */
export function withUncounted(held: SparseEntries, entries: readonly ListEntry[], order: EntryOrder): SparseEntries {
  if (!entries.length) return held
  const { total, stretches } = held
  if (total > 0 && stretches[0]?.entries.length !== total)
    return make(total + entries.length, [...stretches, { start: total, entries }])
  return entries.reduce((all, entry) => withEntry(all, entry, { order, isNew: true }) ?? all, held)
}

/**
 * As many as were counted. `isSound` is false when that leaves in doubt which places the loaded ones have: then they are
 * loaded anew.
 */
export function withTotal(held: SparseEntries, total: number): { entries: SparseEntries; isSound: boolean } {
  const [first, ...others] = held.stretches
  const isPrefix = !others.length && (!first || first.start === 0)
  const end = first ? endOf(first) : 0
  const isSound = total === held.total || (isPrefix && held.total > end && total >= end)
  const kept = held.stretches.map(({ start, entries }) => ({
    start,
    entries: entries.slice(0, Math.max(0, total - start)),
  }))
  return { entries: total === held.total ? held : make(total, kept), isSound }
}
