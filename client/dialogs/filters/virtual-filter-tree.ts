/**
 * Filters over several lists name their fields and categories by keys, since each list has others. The editor knows fields
 * by their ids, so it gets copies whose ids are the keys.
 */
import type { FilterElement, FilterJSON } from '#client/filters'
import type { Category } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { type FilterNode, mapFilterTerms } from '#shared/filters/filter-tree'

export interface VirtualFilterElement extends Omit<FilterElement, 'id'> {
  key: string
}
type Keyed<T> = T & { key?: string }

const byKey = <T extends { key?: string }>(record: T) => ({
  ...record,
  id: record.key,
  shortId: record.key,
  uuid: record.key,
})

export function toEditable(element: VirtualFilterElement): FilterElement {
  const categories = (element.elementData?.predefinedCategories ?? []) as Keyed<Category>[]
  const isCategories = element.elementcategory === elementcategoriesByName.Categories.id
  const elementData = isCategories
    ? { ...element.elementData, predefinedCategories: categories.map(byKey) }
    : element.elementData
  return { ...byKey(element), elementData } as FilterElement
}

/** The ids of the copies are the keys, so only the names under which terms hold them change. */
export const toEditableTree = (tree: FilterNode): FilterJSON['filterTree'] =>
  mapFilterTerms(tree, ({ elementKey, ...term }) => ({ ...term, elementId: elementKey as unknown as number }))
export const toVirtualTree = (tree: FilterNode): FilterNode =>
  mapFilterTerms(tree, ({ elementId, ...term }) => ({ ...term, elementKey: String(elementId) }))
