import { type Based, baseOf } from '#contract/base'
import type { ActionObject } from '#contract/define'
import { sortOrderOf } from '#contract/entries'
import { orderListEntries } from '../sorting/entry-order'
import type { OrderBy } from '../sorting/sorting-handler'
import { noteLeftAlone } from '../utils/left-alone'
import type { EntryData, EntryStep } from './data'
import { findEntry, getEntry, readRules, writeEntry } from './rules'

/** By the uuid of the entry. */
type Places = Readonly<Record<string, number>>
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
function findSavedPlaces(data: EntryData, { listId, orderBy }: { listId: number; orderBy: OrderBy }) {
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

export interface SavedOrder extends Based<Places> {
  listId: number
  orderBy: OrderBy
  places?: Places | undefined
}

/** What such a change gives to which entries. An undo leaves those where they are that others have moved since. */
export function findPlacesOf(data: EntryData, { listId, orderBy, places, ...given }: SavedOrder): SavedPlace[] {
  if (!places) return findSavedPlaces(data, { listId, orderBy })
  const { values: made } = baseOf<Places>(given)
  return Object.entries(places).flatMap(([uuid, sortOrder]) => {
    const entry = findEntry(data, listId, uuid)
    const isLeft = entry && made && sortOrderOf(entry) !== made[uuid]
    if (isLeft && sortOrderOf(entry) !== sortOrder) noteLeftAlone({ listId, uuid })
    return entry && !isLeft ? { uuid, sortOrder } : []
  })
}

export const saveSortOrder = (step: EntryStep, order: SavedOrder): void =>
  savePlaces(step, order.listId, findPlacesOf(step, order))

/** Nothing where more places would have to be named than `max`. */
export function undoOfSortOrder(
  data: EntryData,
  order: SavedOrder,
  max: number,
): ActionObject<'SAVE_VOLATILE_LIST_SORT_ORDER'> | null {
  const { listId } = order
  const changed = findPlacesOf(data, order)
  if (!changed.length || changed.length > max) return null
  const placesOf = (read: (place: SavedPlace) => number): Places =>
    Object.fromEntries(changed.map(place => [place.uuid, read(place)]))
  const places = placesOf(({ uuid }) => sortOrderOf(getEntry(data, listId, uuid)))
  const base = { undoes: 'step', values: placesOf(({ sortOrder }) => sortOrder) } as const
  return { action: 'SAVE_VOLATILE_LIST_SORT_ORDER', identifiers: { listId }, payload: { orderBy: [], places, base } }
}
