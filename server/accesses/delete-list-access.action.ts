/*
 * Removes an access from the list named in the identifiers; a repeated action reads it again by
 * the payload's uuid.
 */
import { defineAction } from '../action'
import { listPlace } from '../lists/rights'
import { readAccessAgain, removeAccess } from './accesses'

export default defineAction('DELETE_LIST_ACCESS', ({ identifiers: { listId }, payload, ...call }) => removeAccess(call, listPlace(listId), payload), {
  onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid),
})
