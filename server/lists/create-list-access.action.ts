import { defineAction } from '../action'
import { createAccess, readAccessAgain } from './accesses'
import { listPlace } from './rights'

export default defineAction('CREATE_LIST_ACCESS', ({ identifiers: { listId }, payload, ...call }) => createAccess(call, listPlace(listId), payload), {
  onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid),
})
