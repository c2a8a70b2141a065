import { uniq } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { remembered } from '../core/remembered'
import { readElements } from '../elements/elements'

export const refersElsewhere = ({ elementcategory }: ListElement): boolean =>
  elementcategory === elementcategoriesByName.References.id

/** The lists to which entries of a list can refer. */
export const findReferencedLists = remembered(['elements'], (database, listId: number): readonly number[] =>
  uniq(
    readElements(database, listId).flatMap(element =>
      refersElsewhere(element) ? (element.elementData?.childList?.id ?? []) : [],
    ),
  ),
)
