/**
 * Answers for lists whose entries are in memory. The code comes with the first question that the device answers itself,
 * or before the first change: no start needs it.
 */
import { keyBy } from 'es-toolkit'
import type { FilterTree, NewEntry } from '#contract/entries'
import { pickNamedValues, tryToMatchEntryForFilter } from '#shared/filters/fill-entry'
import type { ReadableList } from '#shared/queries/readable-list'

export { countEntries, readPage, searchEntries } from '#shared/queries/pages'
export { compileListFilter, findEntries } from '#shared/queries/readable-list'

/** What the filter says by name of a new entry. */
export function fillByFilter(
  { elements, currentUser }: ReadableList,
  entry: NewEntry,
  filter: FilterTree,
  userId: number | undefined,
): NewEntry {
  const elementsById = keyBy(elements, ({ id }) => id ?? Number.NaN)
  const surroundings = { userId, timezone: currentUser?.timezone }
  const named = pickNamedValues(filter, elementsById, surroundings)
  return tryToMatchEntryForFilter({ entry, filter: named, elementsById, ...surroundings })
}
