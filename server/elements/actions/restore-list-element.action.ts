import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { findTimeLeft } from '../../lists/left-to-others'
import { changeRecord } from '../../lists/records'
import { getElementFor, readElements, refuseSecond } from '../elements'
import { restoreMirror } from '../mirrors'

export default defineAction('RESTORE_LIST_ELEMENT', call => {
  const { database, now } = call
  const { listId, uuid } = call.identifiers
  const before = getElementFor(call, neededRights.RESTORE_LIST_ELEMENT, listId, uuid)
  const deprecated_at = findTimeLeft(call, before, { listId })
  if (before.deprecated_at && !deprecated_at) refuseSecond(readElements(database, listId), before.elementcategory)
  const after = changeRecord(database, 'elements', before.id, { updated_at: now, deprecated_at })
  const mirror = deprecated_at ? [] : restoreMirror(call, before)
  return { result: after, changes: [{ resource: 'LIST_ELEMENT', before, after }, ...mirror] }
})
