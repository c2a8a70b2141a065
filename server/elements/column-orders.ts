/** How people have arranged the columns of boards, for each field by which these group. */
import type { CategorySortOrder } from '#contract/lists'
import { table } from '../core/table'
import type { Database } from '../runtime'

const columnOrders = table<CategorySortOrder & { id?: number; updated_at: string }>('columnOrders', {
  objects: ['sortedCategoryIds'],
})

export const readColumnOrders = (database: Database, listId: number): CategorySortOrder[] =>
  columnOrders
    .findAll(database, 'listId = ? ORDER BY id', listId)
    .map(({ elementId, sortedCategoryIds }) => ({ listId, elementId, sortedCategoryIds }))

export const findColumnOrder = (database: Database, listId: number, elementId: number): CategorySortOrder | undefined =>
  readColumnOrders(database, listId).find(order => order.elementId === elementId)

export function writeColumnOrder(database: Database, order: CategorySortOrder, now: string): void {
  const [held] = columnOrders.findAll(database, 'elementId = ?', order.elementId)
  if (held) columnOrders.change(database, held.id as number, { ...order, updated_at: now })
  else columnOrders.add(database, { ...order, updated_at: now })
}

/**
 * An order made by somebody who sees only some entries, together with the columns that only others see: each stays
 * behind the one that it stood behind.
 */
export function keepUnseenColumns(
  before: CategorySortOrder | undefined,
  seen: readonly number[][],
  arranged: readonly number[][],
): number[][] {
  const keyOf = (ids: readonly number[] = []) => ids.join('-')
  const known = new Set(seen.map(keyOf))
  const order = [...arranged]
  for (const [index, ids] of (before?.sortedCategoryIds ?? []).entries()) {
    if (ids.length < 2 || known.has(keyOf(ids))) continue
    const former = index > 0 ? keyOf(before?.sortedCategoryIds[index - 1]) : undefined
    order.splice(order.findIndex(each => keyOf(each) === former) + 1, 0, ids)
  }
  return order
}
