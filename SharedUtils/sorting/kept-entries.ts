/**
 * The entries of a list that meet a filter, in order, while people go on changing them.
 * A change costs a search and a move, whatever the size of the list. When fields, settings or the day change, make a new one.
 */
import type { ListEntry } from '#contract/entries'
import type { EntryOrder } from './entry-order'

/** Without `before` the entry is new, without `after` it is gone. */
export interface EntryChange {
  before?: ListEntry
  after?: ListEntry
}

export interface KeptEntries {
  /** Changes in place: who needs one state for several steps takes a slice. */
  readonly entries: readonly ListEntry[]
  /** What has happened since the last call, at most one change an entry. */
  change(changes: readonly EntryChange[]): void
}

export function keepEntries(all: Iterable<ListEntry>, order: EntryOrder, isWanted: (entry: ListEntry) => boolean = () => true): KeptEntries {
  let entries = order.sort(Array.from(all).filter(isWanted))

  const remove = (entry: ListEntry) => {
    const place = order.findPlace(entries, entry)
    if (entries[place]?.uuid !== entry.uuid) throw new Error(`Entry ${entry.uuid} is not where it was: a change to it was left out`)
    entries.splice(place, 1)
  }
  return {
    get entries() {
      return entries
    },
    change(changes) {
      const leaving = changes.flatMap(({ before }) => (before && isWanted(before) ? [before] : []))
      const coming = changes.flatMap(({ after }) => (after && isWanted(after) ? [after] : []))
      // Sorting what is nearly sorted takes as long as moving every hundredth entry.
      if (changes.length > entries.length / 100) {
        const left = new Set(leaving.map(({ uuid }) => uuid))
        entries = order.sort([...entries.filter(({ uuid }) => !left.has(uuid)), ...coming])
        return
      }
      for (const entry of leaving) remove(entry)
      for (const entry of coming) entries.splice(order.findPlace(entries, entry), 0, entry)
    },
  }
}
