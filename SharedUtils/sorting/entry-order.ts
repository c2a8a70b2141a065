/** Sorts entries, whole lists of them and one among many. */
import { memoize } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { User } from '#contract/users'
import { getLanguageForTag, languages } from '../formats/languages'
import { type ComparePlaces, makeColumnCompare } from './column-order'
import { compareHeld } from './held-order'
import {
  getListEntrySortingHandler,
  getListEntrySortingHandlerForSources,
  lastText,
  type OrderBy,
  type ReadSortValue,
  type SortContext,
  type SortingHandler,
  type SortValue,
  type SourcesContext,
} from './sorting-handler'

export interface EntryOrder {
  /** Tells any two entries apart, so that everybody who sorts them gets the same list. */
  compare(entry: ListEntry, other: ListEntry): number
  /** A sorted copy. */
  sort(entries: Iterable<ListEntry>): ListEntry[]
  /** Where the entry lies in a sorted list, or would lie. */
  findPlace(sorted: readonly ListEntry[], entry: ListEntry): number
}

/** Making one costs as much as thousands of comparisons. */
const collatorFor = memoize((locale: string) => new Intl.Collator(locale))

/**
 * Numbers stand before texts where the lists of a view are sorted by different things, and what is missing stands
 * behind both.
 */
const rankOf = (value: SortValue) => (typeof value === 'number' ? 0 : typeof value === 'string' ? 1 : 2)

function makeOrder({ functions, directions }: SortingHandler, currentUser: Reader['currentUser']): EntryOrder {
  const { compare: compareTexts } = collatorFor(
    languages[getLanguageForTag(currentUser?.settings?.language ?? '')].dateLocale,
  )

  const compareValues = (value: SortValue, other: SortValue): number => {
    if (value === other) return 0
    if (typeof value === 'string' && typeof other === 'string') {
      // The collator would look them up among all the world's letters.
      if (value === lastText) return 1
      return other === lastText ? -1 : compareTexts(value, other)
    }
    return typeof value === 'number' && typeof other === 'number' ? value - other : rankOf(value) - rankOf(other)
  }
  const compareAt = (place: number, value: SortValue, other: SortValue) =>
    directions[place] === 'desc' ? compareValues(other, value) : compareValues(value, other)

  /** Binds the entry's own values, for one that is compared with many. */
  const compareWith = (entry: ListEntry) => {
    const values = functions.map(read => read(entry))
    return (other: ListEntry): number => {
      for (let place = 0; place < functions.length; place++) {
        const difference = compareAt(place, values[place] as SortValue, (functions[place] as ReadSortValue)(other))
        if (difference !== 0) return difference
      }
      return compareHeld(entry, other)
    }
  }

  return {
    compare: (entry, other) => compareWith(entry)(other),

    sort(entries) {
      const list = Array.from(entries)
      // Worked out once an entry, and only for criteria that are needed to tell some apart.
      const columns: ComparePlaces[] = []
      const places = list.map((_, place) => place)
      places.sort((one, other) => {
        for (let place = 0; place < functions.length; place++) {
          columns[place] ??= makeColumnCompare(list.map(functions[place] as ReadSortValue), compareValues)
          const difference = (columns[place] as ComparePlaces)(one, other)
          if (difference !== 0) return directions[place] === 'desc' ? -difference : difference
        }
        return compareHeld(list[one] as ListEntry, list[other] as ListEntry)
      })
      return places.map(place => list[place] as ListEntry)
    },

    findPlace(sorted, entry) {
      const compare = compareWith(entry)
      let [from, to] = [0, sorted.length]
      while (from < to) {
        const middle = (from + to) >> 1
        if (compare(sorted[middle] as ListEntry) > 0) from = middle + 1
        else to = middle
      }
      return from
    },
  }
}

/** The reader's language decides between letters, and their zone when a day begins, on every device and on the server. */
interface Reader {
  currentUser?: Pick<User, 'settings' | 'timezone'> | null
}
export const compileOrder = (
  orderBy: OrderBy | undefined,
  { currentUser, ...context }: SortContext & Reader,
): EntryOrder =>
  makeOrder(getListEntrySortingHandler({ orderBy, ...context, timezone: currentUser?.timezone }), currentUser)

export const compileOrderForSources = ({ currentUser, ...context }: SourcesContext & Reader): EntryOrder =>
  makeOrder(getListEntrySortingHandlerForSources({ ...context, timezone: currentUser?.timezone }), currentUser)

export const orderListEntries = ({
  listEntries,
  orderBy,
  ...context
}: SortContext & Reader & { listEntries: Iterable<ListEntry>; orderBy?: OrderBy }): ListEntry[] =>
  compileOrder(orderBy, context).sort(listEntries)

export const orderListEntriesForSources = ({
  listEntriesByListId,
  ...context
}: SourcesContext & Reader & { listEntriesByListId: Readonly<Record<number, readonly ListEntry[]>> }): ListEntry[] =>
  compileOrderForSources(context).sort(Object.values(listEntriesByListId).flat())
