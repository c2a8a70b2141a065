import { defineAction } from '../../action'
import { listTarget, requireRight } from '../../rights/rights'
import { addElement } from '../elements'

export default defineAction(
  'CREATE_LIST_ELEMENT',
  ({ database, caller, now, identifiers: { listId, uuid }, payload }) => {
    const writing = { database, caller, now }
    requireRight(writing, listTarget(listId), 'createListElements')
    const result = addElement(writing, listId, uuid, payload)
    return { result, changes: [{ resource: 'LIST_ELEMENT', after: result }] }
  },
)
