import { orderListEntries } from '../sorting/entry-order'
import type { OrderBy } from '../sorting/sorting-handler'
import type { EntryStep } from './data'
import { readRules, writeEntry } from './rules'

/**
 * Makes an order worked out from values the one that people go on with by hand. Archived entries keep their numbers,
 * and their places count.
 */
export function saveSortOrder(step: EntryStep, { listId, orderBy }: { listId: number; orderBy: OrderBy }): void {
  const { elements } = readRules(step, listId)
  const listEntries = step.entries(listId)?.values() ?? []
  const inOrder = orderListEntries({ listEntries, orderBy, listElements: elements, currentUser: step.user })
  for (const [index, entry] of inOrder.entries()) {
    const sortOrder = index + 1
    if (!entry.deprecated_at && entry.sortOrder !== sortOrder) writeEntry(step, entry, { sortOrder })
  }
}
