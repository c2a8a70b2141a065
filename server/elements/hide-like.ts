import type { ListElement } from '#contract/lists'
import { changeAccess } from '../accesses/accesses'
import { findAccesses } from '../accesses/records'
import type { ResourceChange } from '../action'
import { listTarget, type WriteContext } from '../rights/rights'

/**
 * What was made from a field, with its values, is seen by those who see the field: a list of those that are hidden names
 * both, and so does one of those that are shown.
 */
export const hideLike = (writing: WriteContext, original: ListElement, made: ListElement): ResourceChange[] =>
  findAccesses(writing.database, listTarget(original.listId)).flatMap(access => {
    const { elementRestrictions } = access
    if (!elementRestrictions?.elementIds?.includes(original.id)) return []
    const elementIds = [...elementRestrictions.elementIds, made.id]
    return changeAccess(writing, access, { elementRestrictions: { ...elementRestrictions, elementIds } })
  })
