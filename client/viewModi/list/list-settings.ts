import type { ViewSettings } from '#client/lists'
import type { OrderCriterion } from '#contract/entries'

export interface ListSettings extends ViewSettings {
  /** Only `false` hides what is done. */
  doneTasksAreVisible?: boolean
  orderBy?: readonly OrderCriterion[] | null
}

/** Else a field says where an entry stands. */
export function isInManualOrder({ orderBy }: ListSettings): boolean {
  const [first] = orderBy ?? []
  return !first || ('column' in first && first.column === 'sortOrder' && first.direction === 'asc')
}
