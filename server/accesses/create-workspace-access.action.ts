/*
 * Creates an access to a workspace from just the uuid, userUUID and roleId of the payload; a
 * repeated action reads it again by that uuid.
 */
import { pick } from 'es-toolkit'
import { defineAction } from '../action'
import { workspacePlace } from '../lists/rights'
import { createAccess, readAccessAgain } from './accesses'

export default defineAction(
  'CREATE_WORKSPACE_ACCESS',
  ({ identifiers: { workspaceId }, payload, ...call }) => createAccess(call, workspacePlace(workspaceId), pick(payload, ['uuid', 'userUUID', 'roleId'])),
  { onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid) },
)
