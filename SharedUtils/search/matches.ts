/** Finds a text in whatever an entry shows. */
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { compileModus } from '../filters/modes'
import { compileAmount } from './amounts'
import { makeTextReader } from './readable-values'
import { ignoringAccents } from './searched-text'

/**
 * Makes the test whether any field of an entry meets the text. `ignoresAccents`, as in a search field: "riviere" also
 * finds "Rivière", and "13,50" what is stored as 13.5.
 */
export function compileSearch(
  query: string | undefined,
  modusServerName: string,
  listElements: readonly ListElement[],
  ignoresAccents = false,
): (entry: NewEntry) => boolean {
  const compare = compileModus({ query, primaryType: 'text', modusServerName })
  const matches = ignoresAccents ? ignoringAccents(query, compare) : compare
  const readers = listElements.map(element => makeTextReader(element))
  // A field without a text of its own counts as an empty one.
  if (readers.includes(undefined) && matches('')) return () => true
  const reading = readers.filter(read => read !== undefined)
  // What somebody may see can hang on a stored filter: it finds no more than its letters.
  const hasAmount = ignoresAccents && modusServerName === 'contains' ? compileAmount(query, listElements) : undefined
  return entry => reading.some(read => read(entry).some(matches)) || (hasAmount?.(entry) ?? false)
}

export function matchesSearchQuery(
  listEntry: NewEntry,
  query: string,
  modusServerName: string,
  listElementsByUuid: Readonly<Record<string, ListElement>> | null | undefined,
): boolean {
  if (listElementsByUuid) return compileSearch(query, modusServerName, Object.values(listElementsByUuid))(listEntry)
  console.warn('Fields not cached.', listEntry.listId)
  return true
}
