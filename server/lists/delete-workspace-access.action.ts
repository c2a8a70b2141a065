import { defineAction } from '../action'
import { readAccessAgain, removeAccess } from './accesses'
import { workspacePlace } from './rights'

export default defineAction(
  'DELETE_WORKSPACE_ACCESS',
  ({ identifiers: { workspaceId }, payload, ...call }) => removeAccess(call, workspacePlace(workspaceId), payload),
  { onRepeat: ({ database, payload }) => readAccessAgain(database, payload.uuid) },
)
