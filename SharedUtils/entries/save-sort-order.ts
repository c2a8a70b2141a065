import { orderListEntries } from '../sorting/entry-order'
import type { OrderBy } from '../sorting/sorting-handler'
import type { EntryData, EntryStep } from './data'
import { findEntry, readRules, writeEntry } from './rules'

interface SavedPlace {
  uuid: string
  sortOrder: number
}

/**
 * What is kept is the order on the screen. There equal entries stand as they are held, so a last key `uuid`, which tells all
 * entries apart, would shuffle them.
 */
const asShown = (orderBy: OrderBy): OrderBy =>
  Array.isArray(orderBy) && orderBy.length > 1 && orderBy.at(-1)?.column === 'uuid' ? orderBy.slice(0, -1) : orderBy

/** The entries whose numbers are others in this order. Archived ones keep theirs, and their places count. */
export function findSavedPlaces(data: EntryData, { listId, orderBy }: { listId: number; orderBy: OrderBy }) {
  const { elements } = readRules(data, listId)
  const listEntries = data.entries(listId)?.values() ?? []
  const places: SavedPlace[] = []
  const inOrder = orderListEntries({
    listEntries,
    orderBy: asShown(orderBy),
    listElements: elements,
    currentUser: data.user,
  })
  for (const [index, entry] of inOrder.entries())
    if (!entry.deprecated_at && entry.sortOrder !== index + 1) places.push({ uuid: entry.uuid, sortOrder: index + 1 })
  return places
}

/** Makes an order worked out from values the one that people go on with by hand. */
export function savePlaces(step: EntryStep, listId: number, places: readonly SavedPlace[]): void {
  for (const { uuid, sortOrder } of places) {
    const entry = findEntry(step, listId, uuid)
    if (entry && !entry.deprecated_at) writeEntry(step, entry, { sortOrder })
  }
}

export const saveSortOrder = (step: EntryStep, order: { listId: number; orderBy: OrderBy }): void =>
  savePlaces(step, order.listId, findSavedPlaces(step, order))
