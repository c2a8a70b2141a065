import { pick } from 'es-toolkit'
import { defineAction } from '../action'
import { workspacePlace } from '../lists/rights'
import { readAccessAgain, updateAccess } from './accesses'

export default defineAction(
  'UPDATE_WORKSPACE_ACCESS',
  ({ identifiers: { workspaceId }, payload, ...call }) => updateAccess(call, workspacePlace(workspaceId), pick(payload, ['uuid', 'roleId'])),
  { onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid) },
)
