/** Finds the views of the field types by the names of their files. */
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId } from '#shared/elements/element-categories'
import { findFormulaGap } from '#shared/expressions/gaps'
import type { FieldView, FieldViews } from './field-view'
import { withGap } from './formula-gap'

const files = import.meta.glob<FieldViews>('./*/*.field.tsx', { eager: true, import: 'default' })
const views: FieldViews = Object.assign({}, ...Object.values(files))

/** Of a type that this client does not know yet there is nothing to see. */
const unknownType: FieldView = { iconClassNames: 'fa fa-question', Cell: () => null }

export function fieldViewOf(
  element: Pick<ListElement, 'elementcategory'> & Partial<Pick<ListElement, 'formulaData'>>,
): FieldView {
  const view = views[elementcategoriesById[element.elementcategory as FieldTypeId]?.name] ?? unknownType
  return findFormulaGap(element) ? withGap(view) : view
}
