/**
 * The dated entries that a calendar has loaded, month by month, and what others make of them since.
 * Always true: what the store tells while a month is on its way holds over what that month brings. After a reload the
 * former entries stay until the new ones are there, so that nobody sees an empty calendar.
 */
import { isVirtualOccurrence, ObservableValue } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { keyOfEntry } from './calendar-event'

const occurrenceKey = ({ occurrence }: ListEntry) => occurrence && `${occurrence.ruleId}-${occurrence.sequence}`

export function keepLoadedEntries() {
  let entries = new Map<string, ListEntry>()
  /** Of before the last reload. */
  let stale = new Set<string>()
  let changes = 0
  /** By key, with the number of the change that took it out. */
  const removed = new Map<string, number>()
  const entries$ = ObservableValue<readonly ListEntry[] | null>(null)

  /** An occurrence that has become an entry is shown as that one alone. */
  function publish(): void {
    const all = [...entries.values()]
    const stored = new Set(all.flatMap(entry => (isVirtualOccurrence(entry) ? [] : (occurrenceKey(entry) ?? []))))
    entries$.setValue(all.filter(entry => !isVirtualOccurrence(entry) || !stored.has(keyOfEntry(entry))))
  }
  function put(entry: ListEntry): void {
    const key = keyOfEntry(entry)
    entries.set(key, entry)
    stale.delete(key)
    removed.delete(key)
  }
  function remove(entry: ListEntry): ListEntry {
    const held = entries.get(entry.uuid)
    entries.delete(entry.uuid)
    removed.set(entry.uuid, ++changes)
    return held ?? entry
  }

  return {
    entries$: entries$.readOnly(),
    /** To be handed to `merge` with the answer to what is asked now. */
    mark: () => changes,
    merge(loaded: readonly ListEntry[], mark: number): void {
      for (const entry of loaded) {
        const key = keyOfEntry(entry)
        if ((removed.get(key) ?? 0) <= mark && (!entries.has(key) || stale.has(key))) put(entry)
      }
      publish()
    },
    /** Answers with those that are gone. */
    change(coming: readonly ListEntry[], leaving: readonly ListEntry[]): ListEntry[] {
      const gone = [...leaving, ...coming.filter(({ deprecated_at }) => deprecated_at)].map(remove)
      for (const entry of coming) if (!entry.deprecated_at) put(entry)
      publish()
      return gone
    },
    expire: () => {
      stale = new Set(entries.keys())
    },
    dropExpired(): void {
      if (!stale.size) return
      for (const key of stale) entries.delete(key)
      stale = new Set()
      publish()
    },
    clear(): void {
      entries = new Map()
      stale = new Set()
      entries$.setValue(null)
    },
  }
}
