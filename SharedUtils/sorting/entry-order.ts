/** Sorts entries, whole lists of them and one among many. */
import { memoize } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { compareHeld } from './held-order'
import {
  getListEntrySortingHandler,
  getListEntrySortingHandlerForSources,
  type OrderBy,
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

const rankOf = (value: SortValue) => (typeof value === 'number' ? 0 : typeof value === 'string' ? 1 : 2)

function makeOrder({ functions, directions }: SortingHandler, locale: string): EntryOrder {
  const { compare: compareTexts } = collatorFor(locale)
  const signs = directions.map(direction => (direction === 'desc' ? -1 : 1))
  const valuesOf = (entry: ListEntry) => functions.map(read => read(entry))

  const compareValues = (values: readonly SortValue[], others: readonly SortValue[]): number => {
    for (const [index, sign] of signs.entries()) {
      const value = values[index] as SortValue
      const other = others[index] as SortValue
      if (value === other) continue
      const difference =
        typeof value === 'string' && typeof other === 'string'
          ? compareTexts(value, other)
          : typeof value === 'number' && typeof other === 'number'
            ? value - other
            : rankOf(value) - rankOf(other)
      if (difference) return sign * difference
    }
    return 0
  }
  return {
    compare: (entry, other) => compareValues(valuesOf(entry), valuesOf(other)) || compareHeld(entry, other),

    sort(entries) {
      const rows = Array.from(entries, entry => ({ entry, values: valuesOf(entry) }))
      rows.sort((row, other) => compareValues(row.values, other.values) || compareHeld(row.entry, other.entry))
      return rows.map(({ entry }) => entry)
    },

    findPlace(sorted, entry) {
      const values = valuesOf(entry)
      let [from, to] = [0, sorted.length]
      while (from < to) {
        const middle = (from + to) >> 1
        const other = sorted[middle] as ListEntry
        if ((compareValues(values, valuesOf(other)) || compareHeld(entry, other)) > 0) from = middle + 1
        else to = middle
      }
      return from
    },
  }
}

/** The reader's language decides between letters. Page, store and server must name the same one. */
interface Reader {
  locale?: string
}
export const compileOrder = (orderBy: OrderBy | undefined, { locale = 'en', ...context }: SortContext & Reader): EntryOrder =>
  makeOrder(getListEntrySortingHandler({ orderBy, ...context }), locale)

export const compileOrderForSources = ({ locale = 'en', ...context }: SourcesContext & Reader): EntryOrder =>
  makeOrder(getListEntrySortingHandlerForSources(context), locale)

export const orderListEntries = ({
  listEntries,
  orderBy,
  ...context
}: SortContext & Reader & { listEntries: Iterable<ListEntry>; orderBy?: OrderBy }): ListEntry[] => compileOrder(orderBy, context).sort(listEntries)

export const orderListEntriesForSources = ({
  listEntriesByListId,
  ...context
}: SourcesContext & Reader & { listEntriesByListId: Readonly<Record<number, readonly ListEntry[]>> }): ListEntry[] =>
  compileOrderForSources(context).sort(Object.values(listEntriesByListId).flat())
