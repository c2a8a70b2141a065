import { defineAction } from '../action'
import { listPlace, requireRight } from '../lists/rights'
import { changeElement, getElement } from './elements'

export default defineAction('UPDATE_LIST_ELEMENT', ({ database, caller, now, identifiers: { listId, uuid }, payload }) => {
  const writing = { database, caller, now }
  requireRight(writing, listPlace(listId), 'updateListElements')
  const before = getElement(database, listId, uuid)
  const after = changeElement(writing, before, payload)
  return { result: after, changes: [{ resource: 'LIST_ELEMENT', before, after }] }
})
