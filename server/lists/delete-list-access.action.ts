import { defineAction } from '../action'
import { readAccessAgain, removeAccess } from './accesses'
import { listPlace } from './rights'

export default defineAction('DELETE_LIST_ACCESS', ({ identifiers: { listId }, payload, ...call }) => removeAccess(call, listPlace(listId), payload), {
  onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid),
})
