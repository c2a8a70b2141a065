/** Entries stand where somebody put them, unless the view sorts them by a field: then nobody can move them by hand. */
import { type Scope, text } from '#client/core'
import type { OrderCriterion } from '#contract/entries'
import type { ListElement } from '#contract/lists'

type Order = readonly OrderCriterion[] | null | undefined

export function isInManualOrder(orderBy: Order): boolean {
  const [first] = orderBy ?? []
  return !first || ('column' in first && first.column === 'sortOrder' && first.direction === 'asc')
}

/** For a drop that a sorted view can't take. */
export function explainSorting(scope: Scope, orderBy: Order, listElements: readonly ListElement[]): void {
  const [first] = orderBy ?? []
  const field = listElements.find(({ id }) => first && 'elementId' in first && first.elementId === id)?.name ?? ''
  scope.service('ToastService').create({
    type: 'warning',
    title: text('COLUMN.IS_SORTED', { field }),
    message: text('COLUMN.REMOVE_SORTING'),
    uniqueKey: 'tavrik-is-sorted',
    timeout: 'reading',
  })
}
