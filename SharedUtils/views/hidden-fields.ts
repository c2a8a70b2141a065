import type { ListElement } from '#contract/lists'
import { elementcategoriesById, elementcategoriesByName, type FieldTypeId } from '../elements/element-categories'
import { type ViewType, viewTypes } from './view-types'

/** Until somebody shows it: what the server notes by itself, and in a timeline whatever takes room from the bars. */
export function isHiddenAtFirst(
  viewType: ViewType,
  { isPrimary, elementcategory }: Partial<Pick<ListElement, 'isPrimary' | 'elementcategory'>>,
): boolean {
  if (viewType === viewTypes.GANTT) return !isPrimary && elementcategory !== elementcategoriesByName.Subentries.id
  const type = elementcategoriesById[elementcategory as FieldTypeId]
  // A wiki has a line for them: who wrote a page, who changed it, and when.
  return type?.isStatic === true && !(viewType === viewTypes.WIKI && /^(created|updated)_/i.test(type.name))
}
