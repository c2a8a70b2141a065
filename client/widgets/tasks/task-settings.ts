import type { VirtualElement } from '#client/personal-views'
import type { FilterTree } from '#contract/entries'
import { elementcategoriesByName } from '#shared/elements/element-categories'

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

export const canGroupBy = ({ elementcategory }: VirtualElement): boolean =>
  elementcategory === elementcategoriesByName.Categories.id || elementcategory === elementcategoriesByName.Persons.id
