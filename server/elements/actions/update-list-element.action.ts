import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { changeElement, getElementFor } from '../elements'

export default defineAction('UPDATE_LIST_ELEMENT', call => {
  const before = getElementFor(call, neededRights.UPDATE_LIST_ELEMENT, call.identifiers.listId, call.identifiers.uuid)
  const after = changeElement(call, before, call.payload)
  return { result: after, changes: [{ resource: 'LIST_ELEMENT', before, after }] }
})
