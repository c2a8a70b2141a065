import { TavrikError } from '#shared/errors'
import { defineAction } from '../action'
import { changeRecord } from '../lists/records'
import { listPlace, requireRight } from '../lists/rights'
import { getElement, readElements } from './elements'

export default defineAction(
  'DEPRECATE_LIST_ELEMENT',
  ({ database, caller, now, identifiers: { listId, uuid } }) => {
    requireRight({ database, caller }, listPlace(listId), 'deprecateListElements')
    const before = getElement(database, listId, uuid)
    if (before.isPrimary) throw new TavrikError('NOT_ELIGIBLE', 'Without it the entries of the list would have no titles')
    const after = changeRecord(database, 'elements', before.id as number, { updated_at: now, deprecated_at: before.deprecated_at ?? now })
    return { result: readElements(database, listId), changes: [{ resource: 'LIST_ELEMENT', before, after }] }
  },
  { onRepeat: ({ database, identifiers: { listId } }) => readElements(database, listId) },
)
