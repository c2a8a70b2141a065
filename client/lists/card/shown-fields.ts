/** Which fields an entry card shows below its title. */
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId } from '#shared/elements/element-categories'
import { getNonEmptyElements } from '../open-list/entry-helpers'

export interface ShownFields {
  listElements: readonly ListElement[]
  entry: ListEntry
  /** The title counts as one of them. */
  maxListElements: number | 'MAX' | undefined
  hasTaskData: boolean
  /** Leaves out days: their time is all that is asked for. */
  showOnlyTime?: boolean
  isWanted?: (element: ListElement) => boolean
}

const isOwnField = ({ isPrimary, elementcategory }: ListElement) =>
  !isPrimary && !elementcategoriesById[elementcategory as FieldTypeId]?.isStatic

/** In the order of the fields. An empty one among the first makes no room for a later one. */
export function getShownFields(given: ShownFields): ListElement[] {
  const { listElements, entry, maxListElements, hasTaskData, showOnlyTime = false, isWanted = () => true } = given
  const limit = maxListElements === 'MAX' || maxListElements === undefined ? listElements.length : maxListElements
  const first = listElements
    .filter(element => isOwnField(element) && isWanted(element))
    .slice(0, Math.max(0, limit - 1))
  return getNonEmptyElements(first, entry, {
    requireTimeForDate: showOnlyTime,
    checkReferencesForSubentries: hasTaskData,
  })
}

/** So many names of referenced entries have room; fewer where the fields are limited too. */
export const maxReferences = (maxListElements: number | 'MAX' | undefined): number =>
  maxListElements === undefined || maxListElements === 'MAX' ? 15 : 3
