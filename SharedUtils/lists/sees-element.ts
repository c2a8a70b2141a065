/** What an access hides of a list's fields. */
import type { Access } from '#contract/accesses'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById } from '../elements/element-categories'

type Seen = Pick<ListElement, 'id' | 'isPrimary' | 'elementcategory' | 'deprecated_at'>

/**
 * Titles, and what every entry has by itself, are always seen. Archived fields are not, where others are hidden: whoever
 * chose these was not asked about them, and a hidden field may have come of one, with the same values.
 */
export function seesElement(
  { elementRestrictions }: Pick<Access, 'elementRestrictions'>,
  { id, isPrimary, elementcategory, deprecated_at }: Seen,
): boolean {
  if (!elementRestrictions || isPrimary || elementcategoriesById[elementcategory].isStatic) return true
  if (deprecated_at) return false
  const isNamed = elementRestrictions.elementIds?.includes(id) ?? false
  return elementRestrictions.mode === 'allowList' ? isNamed : !isNamed
}
