/** What an access hides of a list's fields. */
import type { ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import type { Right } from '../rights/rights'

/** Titles, and what every entry has by itself, are always seen. */
export function seesElement({ elementRestrictions }: Right, { id, isPrimary, elementcategory }: ListElement): boolean {
  if (!elementRestrictions || isPrimary || elementcategoriesById[elementcategory].isStatic) return true
  const isNamed = elementRestrictions.elementIds?.includes(id) ?? false
  return elementRestrictions.mode === 'allowList' ? isNamed : !isNamed
}
