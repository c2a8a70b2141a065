import { defineAction } from '../../action'
import { requireMayArchive } from '../../lists/archive'
import { getRecord } from '../../lists/records'
import { workspaceTarget } from '../../rights/rights'
import { stampBranch } from '../branch'

/** What somebody else has archived a moment before stays as it is. */
export default defineAction('DEPRECATE_WORKSPACE', ({ identifiers: { id }, ...call }) => {
  requireMayArchive(call, workspaceTarget(id))
  return stampBranch(call, id, getRecord(call.database, 'workspaces', id).deprecated_at ?? call.now)
})
