import type { ListEntry } from '#contract/entries'

/**
 * The order in which entries are held: list after list, as the server numbered them, those that it doesn't know yet
 * last.
 * It settles every tie, so that page, store and server never show the same entries in different orders.
 */
export function compareHeld(entry: ListEntry, other: ListEntry): number {
  return (
    entry.listId - other.listId ||
    (entry.id ?? Number.POSITIVE_INFINITY) - (other.id ?? Number.POSITIVE_INFINITY) ||
    Date.parse(entry.created_at ?? '') - Date.parse(other.created_at ?? '') ||
    (entry.uuid < other.uuid ? -1 : Number(entry.uuid > other.uuid))
  )
}
