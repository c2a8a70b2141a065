import type { ListElement } from '#contract/lists'
import { findDependentElements } from '../expressions/formulas'
import type { EntryData } from './data'
import { type ListRules, typeNameOf } from './rules'

/**
 * The fields whose values go on to a duplicate, or to the next entry of a series. What others assign to an entry to be
 * added up there, such as the hours worked on an order, belongs to that one alone: it would be counted for both.
 */
export function findCarriedFields(data: EntryData, { elements }: ListRules): ListElement[] {
  return elements.filter(element => !isMadeByOthers(data, element) || !isSummed(element.uuid, elements))
}

/** A number of the same list is worked out from it. */
export function isSummed(uuid: string, elements: readonly ListElement[]): boolean {
  const dependent = findDependentElements(uuid, elements)
  return elements.some(element => typeNameOf(element) === 'Number' && dependent.has(element.uuid))
}

/**
 * Whether others choose these entries to add them up in their own list, as an invoice does with visits, and customers with
 * orders.
 */
export function isAddedUpByOthers(data: EntryData, element: ListElement): boolean {
  if (!isMadeByOthers(data, element)) return false
  const { childList, mirrorElementUUID } = element.elementData ?? {}
  return isSummed(mirrorElementUUID as string, Object.values(data.elements(childList?.id as number) ?? {}))
}

/** The field came into being as the mirror of one in the other list, where people choose. */
function isMadeByOthers(data: EntryData, element: ListElement): boolean {
  const { childList, mirrorElementUUID } = element.elementData ?? {}
  if (typeNameOf(element) !== 'References' || !childList || typeof mirrorElementUUID !== 'string') return false
  const mirrored = data.elements(childList.id)?.[mirrorElementUUID]
  return mirrored !== undefined && mirrored.id < element.id
}
