import { defineAction } from '../../action'
import { requireLiveWorkspace, requireMayArchive } from '../../lists/archive'
import { getRecord } from '../../lists/records'
import { workspaceTarget } from '../../rights/rights'
import { stampBranch } from '../branch'

export default defineAction('RESTORE_WORKSPACE', ({ identifiers: { id }, ...call }) => {
  requireMayArchive(call, workspaceTarget(id))
  requireLiveWorkspace(call.database, getRecord(call.database, 'workspaces', id).parentWorkspaceId)
  return stampBranch(call, id, null)
})
