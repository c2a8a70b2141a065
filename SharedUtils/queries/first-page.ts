/** The question with which a list opens. The store asks it as soon as it knows the view, and the view a moment later. */
import type { OrderBy, SortCriterion } from '../sorting/sorting-handler'

export const firstPageLength = 100

export function firstPageOf(orderBy: OrderBy): { orderBy: SortCriterion[]; skip: number; limit: number } {
  const criteria = [orderBy ?? []].flat()
  return {
    // Unasked, the server answers by age, and the first page would not be the top of the list.
    orderBy: criteria.length ? criteria : [{ column: 'sortOrder', direction: 'asc' }],
    skip: 0,
    limit: firstPageLength,
  }
}
