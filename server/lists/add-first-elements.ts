import type { Category, List, ListElement } from '#contract/lists'
import { createUUID } from '#shared/utils/random'
import { addElement, changeElement } from '../elements/elements'
import type { WriteContext } from '../rights/rights'
import type { ListChange } from './changing'
import { firstElements } from './first-elements'

export type FirstCategory = Pick<Category, 'name' | 'colorHex' | 'resourceRole'>

/** The fields with which a list of this kind begins. `categories`, by the role of a field, take the place of the usual ones. */
export function addFirstElements(
  writing: WriteContext,
  { id, resourceType }: Pick<List, 'id' | 'resourceType'>,
  language: string | undefined,
  categories: Readonly<Record<string, readonly FirstCategory[] | undefined>> = {},
): ListChange<ListElement[]> {
  const result = firstElements(resourceType, language).map(element => {
    const own = categories[element.resourceRole ?? '']
    const elementData = own ? { ...element.elementData, predefinedCategories: own } : element.elementData
    const added = addElement(writing, id, createUUID(), { ...element, elementData })
    const todo = added.elementData?.predefinedCategories?.find(({ resourceRole }) => resourceRole === 'todo')
    return todo
      ? changeElement(writing, added, { businessData: { ...added.businessData, categories: [todo.id] } })
      : added
  })
  return { result, changes: result.map(after => ({ resource: 'LIST_ELEMENT', after })) }
}
