import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId } from '../elements/element-categories'

/** Where an entry holds a field's main value. */
export function getPrimaryColumn({
  listElement,
}: {
  listElement: Pick<ListElement, 'uuid' | 'elementcategory'>
}): keyof ListEntry {
  const { isStatic, sortKey, businessDataDefinition } =
    elementcategoriesById[listElement.elementcategory as FieldTypeId]
  const key = isStatic ? sortKey : Object.keys(businessDataDefinition).find(key => businessDataDefinition[key]?.primary)
  if (!key) throw new Error('Primary key not found')
  return (isStatic ? key : `${listElement.uuid}_${key}`) as keyof ListEntry
}
