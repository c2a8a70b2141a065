import { defineAction } from '../../action'
import { changeElement, getElementFor } from '../elements'

export default defineAction('UPDATE_LIST_ELEMENT', call => {
  const before = getElementFor(call, 'updateListElements', call.identifiers.listId, call.identifiers.uuid)
  const after = changeElement(call, before, call.payload)
  return { result: after, changes: [{ resource: 'LIST_ELEMENT', before, after }] }
})
