import { omitBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { defineAction, type ResourceChange } from '../../action'
import { changeEntries } from '../../entries/step'
import { changeRecord, findRecords } from '../../lists/records'
import type { WriteContext } from '../../rights/rights'
import { getElementFor, readElements } from '../elements'

function removeValues(writing: WriteContext, { listId, uuid }: ListElement): ResourceChange[] {
  const isOfField = (key: string) => key.startsWith(`${uuid}_`)
  return changeEntries(writing, step => {
    for (const entry of [...step.entries(listId).values()]) {
      if (Object.keys(entry).some(isOfField)) step.put(omitBy(entry, (_, key) => isOfField(key)) as ListEntry)
    }
  }).changes
}

/** Fields that were its mirror go on without one. */
const releaseMirrors = ({ database, now }: WriteContext, { uuid }: ListElement): ResourceChange[] =>
  findRecords(database, 'elements', "elementData ->> 'mirrorElementUUID' = ?", uuid).map(before => ({
    resource: 'LIST_ELEMENT',
    before,
    after: changeRecord(database, 'elements', before.id, {
      elementData: { ...before.elementData, mirrorElementUUID: null },
      updated_at: now,
    }),
  }))

export default defineAction('DELETE_LIST_ELEMENT', call => {
  const { database, now, identifiers } = call
  const before = getElementFor(call, neededRights.DELETE_LIST_ELEMENT, identifiers.listId, identifiers.uuid)
  if (!before.deprecated_at) throw new TavrikError('NOT_ELIGIBLE', 'A field is archived before it is deleted')
  const changes = [...removeValues(call, before), ...releaseMirrors(call, before)]
  database.prepare('DELETE FROM elements WHERE id = ?').run(before.id)
  // Its time goes with it. A device that has missed its archiving must still find that the fields have changed.
  const [first] = readElements(database, before.listId)
  if (first) changeRecord(database, 'elements', first.id, { updated_at: now })
  return { result: null, changes: [{ resource: 'LIST_ELEMENT', before }, ...changes] }
})
