import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { changeWorkspace } from '../../lists/changing'
import { requireRight, workspaceTarget } from '../../rights/rights'

export default defineAction(
  'UPDATE_WORKSPACE_VISIBILITY',
  ({ identifiers: { id }, payload: { visibility }, ...call }) => {
    requireRight(call, workspaceTarget(id), neededRights.UPDATE_WORKSPACE_VISIBILITY)
    return changeWorkspace(call, id, { visibility })
  },
)
