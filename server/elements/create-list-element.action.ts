import { defineAction } from '../action'
import { listPlace, requireRight } from '../lists/rights'
import { addElement } from './elements'

export default defineAction('CREATE_LIST_ELEMENT', ({ database, caller, now, identifiers: { listId, uuid }, payload }) => {
  const writing = { database, caller, now }
  requireRight(writing, listPlace(listId), 'createListElements')
  const result = addElement(writing, listId, uuid, payload)
  return { result, changes: [{ resource: 'LIST_ELEMENT', after: result }] }
})
