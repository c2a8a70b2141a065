/** Finds the ways to show a list by the names of their files. */
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { type ListViewType, viewTypes } from '#shared/views/view-types'
import type { ListViewDefinition } from './define-list-view'

const files = import.meta.glob<{ default: ListViewDefinition }>('/client/viewModi/**/*.view.ts', { eager: true })
/** Read late: these files take what they need from the lists, which may not be there completely yet. */
const findDefinition = (type: number) => Object.values(files).find(file => file.default.type === type)?.default

/** What this client can't show is not offered. */
export const hasListView = (type: ListViewType): boolean => findDefinition(type) !== undefined

/** Whatever a stored view is, the list opens: as a list of cards, or as a table. */
export function findListView(type: number): ListViewDefinition {
  const found = findDefinition(type) ?? findDefinition(viewTypes.LIST) ?? findDefinition(viewTypes.TABLE)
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
