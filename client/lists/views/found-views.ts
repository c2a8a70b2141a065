/** Finds the ways to show a list by the names of their files. */
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { type ListViewType, viewTypes } from '#shared/views/view-types'
import type { ListViewDefinition } from './define-list-view'

const files = import.meta.glob<ListViewDefinition>('/client/viewModi/**/*.view.ts', { eager: true, import: 'default' })
const definitions = new Map<number, ListViewDefinition>(
  Object.values(files).map(definition => [definition.type, definition]),
)

export const listViewDefinitions: readonly ListViewDefinition[] = [...definitions.values()]
/** What this client can't show is not offered. */
export const hasListView = (type: ListViewType): boolean => definitions.has(type)

/** Whatever a stored view is, the list opens: as a list of cards, or as a table. */
export function findListView(type: number): ListViewDefinition {
  const found = definitions.get(type) ?? definitions.get(viewTypes.LIST) ?? definitions.get(viewTypes.TABLE)
  if (!found) throw new Error('This client has no view of lists')
  return found
}

/** The types of which the list has no field. */
export function findMissingFields(
  { requiredFields = [] }: ListViewDefinition,
  listElements: readonly ListElement[],
): readonly FieldTypeName[] {
  if (typeof requiredFields === 'function') return requiredFields(listElements)
  return requiredFields.filter(name =>
    listElements.every(({ elementcategory }) => elementcategory !== elementcategoriesByName[name].id),
  )
}
