/*
 * Removes an access from the workspace named in the identifiers; a repeated action reads it again
 * by the payload's uuid.
 */
import { defineAction } from '../action'
import { workspacePlace } from '../lists/rights'
import { readAccessAgain, removeAccess } from './accesses'

export default defineAction(
  'DELETE_WORKSPACE_ACCESS',
  ({ identifiers: { workspaceId }, payload, ...call }) => removeAccess(call, workspacePlace(workspaceId), payload),
  { onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid) },
)
