/** A field that refers to another list has its mirror there. One that nobody has used goes and comes back with it. */
import type { ListElement } from '#contract/lists'
import type { ResourceChange } from '../action'
import { changeEntries } from '../entries/step'
import { changeRecord, findRecords } from '../lists/records'
import { findRight, listTarget, permits, type WriteContext } from '../rights/rights'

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
