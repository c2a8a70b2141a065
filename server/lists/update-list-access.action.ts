import { defineAction } from '../action'
import { readAccessAgain, updateAccess } from './accesses'
import { listPlace } from './rights'

export default defineAction('UPDATE_LIST_ACCESS', ({ identifiers: { listId }, payload, ...call }) => updateAccess(call, listPlace(listId), payload), {
  onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid),
})
