import type { VirtualElement } from '#client/personal-views'
import type { FilterTree } from '#contract/entries'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { combineFilterTrees, type FilterTerm } from '#shared/filters/filter-tree'
import { isCategoryDone } from '#shared/tasks/tasks'

export interface RingSettings {
  filter?: FilterTree | null
  assignedToCurrentUser?: boolean
  dueFilter?: 'day' | 'week' | null
  aggregationId?: 'count' | 'workload' | null
}

/** The tasks of a ring: those that are due in its time, and what is overdue and still open. */
export function getCombinedVirtualFilter(
  { filter, assignedToCurrentUser, dueFilter }: RingSettings,
  virtualElements: readonly VirtualElement[],
): FilterTree | null {
  const withRole = (role: string) => virtualElements.find(({ resourceRole }) => resourceRole === role)
  const dueDate = withRole('dueDate')
  const stage = withRole('stage')
  const assignments = withRole('assignments')
  let combined = filter ?? null
  if (dueFilter && dueDate && stage) {
    const date = (dateType: number): FilterTerm => ({ elementKey: dueDate.key, dateType, modus: null, negated: false })
    const done = stage.elementData?.predefinedCategories.find(isCategoryDone)?.key
    const isOpen: FilterTerm = {
      elementKey: stage.key,
      modus: 'equals',
      negated: true,
      filterCategories: [done] as readonly unknown[] as number[],
    }
    combined = combineFilterTrees(combined, {
      OR: {
        TERMS: [date(dueFilter === 'week' ? dateTimeFilterModi.THIS_WEEK : dateTimeFilterModi.TODAY)],
        AND: { TERMS: [date(dateTimeFilterModi.OVERDUE), isOpen] },
      },
    })
  }
  if (assignedToCurrentUser && assignments) {
    const isMine: FilterTerm = { elementKey: assignments.key, modus: 'containsCurrentUser', negated: false }
    combined = combineFilterTrees(combined, { AND: { TERMS: [isMine] } })
  }
  return combined
}
