import { defineAction } from '../../action'
import { requireMayArchive } from '../../lists/archive'
import { isWorkspaceWorkedOn } from '../../lists/left-to-others'
import { getRecord } from '../../lists/records'
import { workspaceTarget } from '../../rights/rights'
import { stampBranch } from '../branch'

/** What somebody else has archived a moment before stays as it is. */
export default defineAction('DEPRECATE_WORKSPACE', ({ identifiers: { id }, ...call }) => {
  requireMayArchive(call, workspaceTarget(id))
  const { deprecated_at } = getRecord(call.database, 'workspaces', id)
  return stampBranch(call, id, deprecated_at ?? (isWorkspaceWorkedOn(call, id) ? null : call.now))
})
