import { neededRights } from '#contract/rights'
import { moveElement } from '#shared/views/order'
import { defineAction } from '../../action'
import { changeRecord } from '../../lists/records'
import { listTarget, requireRight } from '../../rights/rights'
import { readElements, readSeenElements } from '../elements'

export default defineAction(
  'SORT_LIST_ELEMENT',
  ({ database, caller, now, identifiers: { listId }, payload }) => {
    requireRight({ database, caller }, listTarget(listId), neededRights.SORT_LIST_ELEMENT)
    const elements = readElements(database, listId)
    const changes = moveElement(elements, payload).map(({ id, sortOrder }) => ({
      resource: 'LIST_ELEMENT' as const,
      before: elements.find(element => element.id === id),
      after: changeRecord(database, 'elements', id, { sortOrder, updated_at: now }),
    }))
    return { result: readSeenElements({ database, caller }, listId), changes }
  },
  { onRepeat: call => readSeenElements(call, call.identifiers.listId) },
)
