/*
 * Creates an access to the list named in the identifiers; a repeated action reads it again by the
 * payload's uuid.
 */
import { defineAction } from '../action'
import { listPlace } from '../lists/rights'
import { createAccess, readAccessAgain } from './accesses'

export default defineAction('CREATE_LIST_ACCESS', ({ identifiers: { listId }, payload, ...call }) => createAccess(call, listPlace(listId), payload), {
  onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid),
})
