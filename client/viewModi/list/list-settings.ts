import type { ViewSettings } from '#client/lists'
import type { OrderCriterion } from '#contract/entries'

export interface ListSettings extends ViewSettings {
  /** Only `false` hides what is done. */
  doneTasksAreVisible?: boolean
  orderBy?: readonly OrderCriterion[] | null
}
