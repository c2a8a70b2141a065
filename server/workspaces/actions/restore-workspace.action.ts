import { defineAction } from '../../action'
import { requireLiveWorkspace, requireMayArchive } from '../../lists/archive'
import { findTimeLeft } from '../../lists/left-to-others'
import { getRecord } from '../../lists/records'
import { workspaceTarget } from '../../rights/rights'
import { stampBranch } from '../branch'

export default defineAction('RESTORE_WORKSPACE', ({ identifiers: { id }, ...call }) => {
  requireMayArchive(call, workspaceTarget(id))
  const workspace = getRecord(call.database, 'workspaces', id)
  requireLiveWorkspace(call.database, workspace.parentWorkspaceId)
  return stampBranch(call, id, findTimeLeft(call, workspace, { workspaceId: id }))
})
