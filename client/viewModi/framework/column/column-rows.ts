/**
 * The rows of a column of cards: entries that come page by page, titles between them, and what stands before and
 * behind.
 */
import type { LoadedRows, RowSource } from '#client/ui'
import type { ListEntry } from '#contract/entries'

export interface ColumnGroup {
  id: string
  /** Without one the group has no heading. */
  title: string | null
  /** The place of its first entry among all of them. */
  start: number
  /** Of its entries, where that is known. */
  count?: number
}

export type ColumnRow =
  | { type: 'entry'; key: string; entry: ListEntry; groupId: string | undefined }
  | { type: 'title'; key: string; group: ColumnGroup }
  /** Not loaded yet. */
  | { type: 'loading'; key: string }
  /** What the view itself puts there, such as the line that adds entries. */
  | { type: 'extra'; key: string }

export interface ColumnContent {
  entries: LoadedRows<ListEntry>
  /** In their order. */
  groups?: readonly ColumnGroup[]
  before?: readonly string[]
  after?: readonly string[]
}

/** Those that their view holds already. */
export const rowsOfEntries = (entries: readonly ListEntry[]): LoadedRows<ListEntry> => ({
  total: entries.length,
  at: index => entries[index],
  placeOf: key => entries.findIndex(({ uuid }) => uuid === key),
})

/** The same in groups. */
export function contentOfGroups(
  given: readonly (Pick<ColumnGroup, 'id' | 'title'> & { entries: readonly ListEntry[] })[],
): Pick<ColumnContent, 'entries' | 'groups'> {
  let start = 0
  const groups = given.map(({ id, title, entries: { length } }) => {
    const group = { id, title, start, count: length }
    start += length
    return group
  })
  return { entries: rowsOfEntries(given.flatMap(({ entries }) => entries)), groups }
}

/** Entries that did not change keep their row. */
const known = new WeakMap<ListEntry, ColumnRow & { type: 'entry' }>()

export function columnRows({ entries, groups = [], before = [], after = [] }: ColumnContent): RowSource<ColumnRow> {
  const titled = groups.filter(({ title }) => title !== null)
  /** Where each title stands. */
  const titleRows = titled.map(({ start }, index) => before.length + start + index)
  const end = before.length + entries.total + titled.length
  const countTitlesBefore = (row: number) => {
    let [from, to] = [0, titleRows.length]
    while (from < to) {
      const middle = (from + to) >> 1
      if ((titleRows[middle] as number) < row) from = middle + 1
      else to = middle
    }
    return from
  }
  const groupAt = (index: number) => groups.findLast(({ start }) => start <= index)?.id
  const entryRow = (entry: ListEntry, index: number): ColumnRow => {
    const groupId = groupAt(index)
    const present = known.get(entry)
    if (present && present.groupId === groupId) return present
    const row = { type: 'entry', key: entry.uuid, entry, groupId } as const
    known.set(entry, row)
    return row
  }
  const extra = (key: string | undefined): ColumnRow | undefined =>
    key === undefined ? undefined : { type: 'extra', key }

  return {
    length: end + after.length,
    at(row) {
      if (row < before.length) return extra(before[row])
      if (row >= end) return extra(after[row - end])
      const titles = countTitlesBefore(row)
      const group = titled[titles]
      if (group && titleRows[titles] === row) return { type: 'title', key: `title-${group.id}`, group }
      const index = row - before.length - titles
      const entry = entries.at(index)
      return entry ? entryRow(entry, index) : { type: 'loading', key: `loading-${index}` }
    },
    keyOf: ({ key }) => key,
    placeOf(key) {
      const index = entries.placeOf(key)
      if (index >= 0) return before.length + index + titled.filter(({ start }) => start <= index).length
      const title = titled.findIndex(({ id }) => `title-${id}` === key)
      if (title >= 0) return titleRows[title] as number
      if (before.includes(key)) return before.indexOf(key)
      return after.includes(key) ? end + after.indexOf(key) : -1
    },
  }
}

/** The places of entries among all of them that these rows show, both included. */
export function entriesBetween(
  { before = [], groups = [] }: ColumnContent,
  first: number,
  last: number,
): [number, number] {
  const titles = groups.filter(({ title }) => title !== null).length
  return [Math.max(0, first - before.length - titles), Math.max(0, last - before.length)]
}
