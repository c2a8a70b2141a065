import { defineAction } from '../../action'
import { changeRecord } from '../../lists/records'
import { getElementFor, readElements, refuseSecond } from '../elements'

export default defineAction('RESTORE_LIST_ELEMENT', ({ database, caller, now, identifiers: { listId, uuid } }) => {
  const before = getElementFor({ database, caller }, 'deprecateListElements', listId, uuid)
  if (before.deprecated_at) refuseSecond(readElements(database, listId), before.elementcategory)
  const after = changeRecord(database, 'elements', before.id as number, { updated_at: now, deprecated_at: null })
  return { result: after, changes: [{ resource: 'LIST_ELEMENT', before, after }] }
})
