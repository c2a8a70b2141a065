/** A field that refers to another list has its mirror there. One that nobody has used goes and comes back with it. */
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { createUUID } from '#shared/utils/random'
import type { ResourceChange } from '../action'
import { changeEntries } from '../entries/step'
import { changeRecord, findRecords, getRecord } from '../lists/records'
import { findRight, listTarget, permits, type WriteContext } from '../rights/rights'
import { addElement } from './elements'

/** A new field, and behind it the one in the other list that refers back, where the caller may add one. */
export function addMirror(writing: WriteContext, element: ListElement): [ListElement, ...ListElement[]] {
  const { childList, mirrorElementUUID } = element.elementData ?? {}
  if (!childList || mirrorElementUUID || childList.id === element.listId) return [element]
  if (!permits(findRight(writing, listTarget(childList.id)), 'createListElements')) return [element]
  const { name, uuid } = getRecord(writing.database, 'lists', element.listId)
  const mirror = addElement(writing, childList.id, createUUID(), {
    name,
    elementcategory: elementcategoriesByName.References.id,
    elementData: { childListUUID: uuid, mirrorElementUUID: element.uuid },
  })
  const elementData = { ...element.elementData, mirrorElementUUID: mirror.uuid }
  return [changeRecord(writing.database, 'elements', element.id, { elementData }), mirror]
}

function findMirror(writing: WriteContext, { uuid, elementData }: ListElement): ListElement | undefined {
  const mirrorUuid = elementData?.mirrorElementUUID
  if (!mirrorUuid) return undefined
  const [mirror] = findRecords(writing.database, 'elements', 'uuid = ?', mirrorUuid)
  const isPair = mirror?.elementData?.mirrorElementUUID === uuid
  return isPair && permits(findRight(writing, listTarget(mirror.listId)), 'deprecateListElements') ? mirror : undefined
}
const isUnused = (writing: WriteContext, { listId, uuid }: ListElement): boolean =>
  changeEntries(writing, step =>
    [...step.entries(listId).values()].every(entry => !entry[`${uuid}_references`]?.length),
  ).result

const change = (
  { database, now }: WriteContext,
  before: ListElement,
  deprecated_at: string | null,
): ResourceChange => ({
  resource: 'LIST_ELEMENT',
  before,
  after: changeRecord(database, 'elements', before.id, { updated_at: now, deprecated_at }),
})

export function archiveUnusedMirror(writing: WriteContext, element: ListElement): ResourceChange[] {
  const mirror = findMirror(writing, element)
  return mirror && !mirror.deprecated_at && isUnused(writing, mirror) ? [change(writing, mirror, writing.now)] : []
}
/** `element` as it was while it was archived. */
export function restoreMirror(writing: WriteContext, element: ListElement): ResourceChange[] {
  const mirror = findMirror(writing, element)
  const wentTogether = mirror?.deprecated_at && mirror.deprecated_at === element.deprecated_at
  return wentTogether ? [change(writing, mirror, null)] : []
}
