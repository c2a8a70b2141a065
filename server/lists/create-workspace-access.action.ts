import { pick } from 'es-toolkit'
import { defineAction } from '../action'
import { createAccess, readAccessAgain } from './accesses'
import { workspacePlace } from './rights'

export default defineAction(
  'CREATE_WORKSPACE_ACCESS',
  ({ identifiers: { workspaceId }, payload, ...call }) => createAccess(call, workspacePlace(workspaceId), pick(payload, ['uuid', 'userUUID', 'roleId'])),
  { onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid) },
)
