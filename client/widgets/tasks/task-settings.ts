import type { VirtualElement } from '#client/personal-views'
import type { FilterTree } from '#contract/entries'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import type { FilterTerm } from '#shared/filters/filter-tree'

interface Order {
  elementKey: string
  direction?: 'asc' | 'desc'
}
export interface TaskListSettings {
  virtualFilterTree?: FilterTree
  groupByElementKey?: string | null
  orderBy?: readonly Order[] | Order | null
}

export interface TaskOrder {
  virtualElement: VirtualElement
  direction: 'asc' | 'desc'
}

/** Fields that are gone count as never chosen. */
export function readTaskSettings(
  { groupByElementKey, orderBy, virtualFilterTree }: TaskListSettings,
  virtualElements: readonly VirtualElement[],
  normalizeKey: (key: string) => string,
) {
  const find = (key: string | null | undefined) =>
    key ? virtualElements.find(each => each.key === normalizeKey(key)) : undefined
  const [order] = [orderBy ?? []].flat() as Order[]
  const ordering = find(order?.elementKey)
  return {
    filter: virtualFilterTree ?? null,
    /** Undefined: by the lists. */
    groupBy: find(groupByElementKey),
    orderBy: ordering ? ({ virtualElement: ordering, direction: order?.direction ?? 'asc' } as TaskOrder) : null,
  }
}

export const isDate = ({ elementcategory }: VirtualElement): boolean =>
  elementcategory === elementcategoriesByName.Date.id
export const canGroupBy = (element: VirtualElement): boolean =>
  isDate(element) ||
  element.elementcategory === elementcategoriesByName.Categories.id ||
  element.elementcategory === elementcategoriesByName.Persons.id

const isMine: FilterTerm = { elementKey: 'role:assignments', modus: 'containsCurrentUser', negated: false }
const isOpen: FilterTerm = {
  elementKey: 'role:stage',
  modus: 'equals',
  negated: true,
  filterCategories: ['role:done'] as readonly unknown[] as number[],
}
/** What is still to be done by whoever looks, in the order of the days. */
export const ownTasksByDay: TaskListSettings = {
  virtualFilterTree: { AND: { TERMS: [isMine, isOpen] } },
  groupByElementKey: 'role:dueDate',
}
