import type { ListElement } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { createUUID } from '#shared/utils/random'
import { defineAction, type ResourceChange } from '../../action'
import { changeRecord, getRecord } from '../../lists/records'
import { findRight, listTarget, permits, requireRight, type WriteContext } from '../../rights/rights'
import { addElement } from '../elements'

/** The field in the other list that refers back, where the caller may add one. */
function addMirror(writing: WriteContext, element: ListElement): ListElement | undefined {
  const { childList, mirrorElementUUID } = element.elementData ?? {}
  if (!childList || mirrorElementUUID || childList.id === element.listId) return undefined
  if (!permits(findRight(writing, listTarget(childList.id)), 'createListElements')) return undefined
  const { name, uuid } = getRecord(writing.database, 'lists', element.listId)
  return addElement(writing, childList.id, createUUID(), {
    name,
    elementcategory: elementcategoriesByName.References.id,
    elementData: { childListUUID: uuid, mirrorElementUUID: element.uuid },
  })
}

export default defineAction('CREATE_LIST_ELEMENT', call => {
  const { listId, uuid } = call.identifiers
  requireRight(call, listTarget(listId), neededRights.CREATE_LIST_ELEMENT)
  const added = addElement(call, listId, uuid, call.payload)
  const mirror = addMirror(call, added)
  if (!mirror) return { result: added, changes: [{ resource: 'LIST_ELEMENT', after: added }] }
  const result = changeRecord(call.database, 'elements', added.id, {
    elementData: { ...added.elementData, mirrorElementUUID: mirror.uuid },
  })
  const changes: ResourceChange[] = [result, mirror].map(after => ({ resource: 'LIST_ELEMENT', after }))
  return { result, changes }
})
