/**
 * What a timeline has to know of all its entries: from when to when the branches of the tree last, and who waits for
 * whom. A change costs as much as the branches that it lies in, not as much as the list.
 */
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { DaySpan } from '#shared/dates/entry-dates'
import { getDaysOfEntry } from '#shared/dates/entry-dates'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { findChanges } from '#shared/sorting/entry-changes'

export interface IndexFields {
  date: Pick<ListElement, 'uuid'>
  subentries: Pick<ListElement, 'uuid'>
  dependencies: Pick<ListElement, 'uuid'>
  timezone: string | null | undefined
}

/** `source` waits for `target`. */
export interface Dependency {
  source: string
  target: string
}

/** From the earliest start to the latest end. */
export const hullOf = (ranges: Iterable<DaySpan | null | undefined>): DaySpan | null => {
  let [firstDay, lastDay] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const range of ranges) {
    if (!range) continue
    firstDay = Math.min(firstDay, range.firstDay)
    lastDay = Math.max(lastDay, range.lastDay)
  }
  return firstDay <= lastDay ? { firstDay, lastDay } : null
}

export type EntryIndex = ReturnType<typeof makeEntryIndex>

export function makeEntryIndex({ date, subentries, dependencies, timezone }: IndexFields) {
  const { parents } = subentryKeysOf(subentries)
  const references = `${dependencies.uuid}_references` as const
  let present: readonly ListEntry[] = []
  const entries = new Map<string, ListEntry>()
  /** By the uuid of their parent. */
  const children = new Map<string, Set<string>>()
  /** Of all below an entry. */
  const hulls = new Map<string, DaySpan | null>()
  const known = new WeakMap<ListEntry, { days: DaySpan | null }>()
  const dependenciesBySource = new Map<string, readonly Dependency[]>()

  function getDays(entry: ListEntry): DaySpan | null {
    const found = known.get(entry)
    if (found) return found.days
    const days = getDaysOfEntry({ listEntry: entry, listElement: date, timezone })
    known.set(entry, { days })
    return days
  }
  const forget = (entry: ListEntry) => {
    for (const uuid of entry[parents] ?? []) hulls.delete(uuid)
  }
  function remove(entry: ListEntry): void {
    forget(entry)
    entries.delete(entry.uuid)
    children.get(entry[parents]?.at(-1) ?? '')?.delete(entry.uuid)
    dependenciesBySource.delete(entry.uuid)
  }
  function add(entry: ListEntry): void {
    forget(entry)
    entries.set(entry.uuid, entry)
    const parent = entry[parents]?.at(-1)
    if (parent !== undefined) children.set(parent, (children.get(parent) ?? new Set()).add(entry.uuid))
    const awaited = entry[references]
    if (awaited?.length)
      dependenciesBySource.set(
        entry.uuid,
        awaited.map(target => ({ source: entry.uuid, target })),
      )
  }
  function* below(uuid: string): Iterable<ListEntry> {
    for (const child of children.get(uuid) ?? []) {
      const entry = entries.get(child)
      if (!entry) continue
      yield entry
      yield* below(child)
    }
  }
  function getHullBelow(uuid: string): DaySpan | null {
    const found = hulls.get(uuid)
    if (found !== undefined) return found
    const parts: (DaySpan | null)[] = []
    for (const child of children.get(uuid) ?? []) {
      const entry = entries.get(child)
      parts.push(entry ? getDays(entry) : null, getHullBelow(child))
    }
    const hull = hullOf(parts)
    hulls.set(uuid, hull)
    return hull
  }

  return {
    update(next: readonly ListEntry[]): void {
      const changes = findChanges(present, next)
      if (!changes) {
        for (const map of [entries, children, hulls, dependenciesBySource]) map.clear()
      }
      for (const entry of changes?.removed ?? []) remove(entry)
      for (const entry of changes?.added ?? next) add(entry)
      present = next
    },
    find: (uuid: string) => entries.get(uuid),
    getDays,
    hasBranch: (uuid: string) => Boolean(children.get(uuid)?.size),
    /** Everything below it, without itself. */
    getHullBelow,
    below,
    /** Of everybody who waits for somebody. */
    dependencies: () => dependenciesBySource.values(),
    dependenciesOf: (uuid: string) => dependenciesBySource.get(uuid) ?? [],
  }
}
