import { defineAction } from '../action'
import { listPlace } from '../lists/rights'
import { readAccessAgain, updateAccess } from './accesses'

export default defineAction('UPDATE_LIST_ACCESS', ({ identifiers: { listId }, payload, ...call }) => updateAccess(call, listPlace(listId), payload), {
  onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid),
})
