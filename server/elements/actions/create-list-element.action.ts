import { neededRights } from '#contract/rights'
import { defineAction, type ResourceChange } from '../../action'
import { listTarget, requireRight } from '../../rights/rights'
import { addElement } from '../elements'
import { addMirror } from '../mirrors'

export default defineAction('CREATE_LIST_ELEMENT', call => {
  const { listId, uuid } = call.identifiers
  requireRight(call, listTarget(listId), neededRights.CREATE_LIST_ELEMENT)
  const added = addMirror(call, addElement(call, listId, uuid, call.payload))
  const changes: ResourceChange[] = added.map(after => ({ resource: 'LIST_ELEMENT', after }))
  return { result: added[0], changes }
})
