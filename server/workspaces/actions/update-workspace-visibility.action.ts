import { neededRights } from '#contract/rights'
import { mergeChange } from '#shared/utils/merge'
import { defineAction } from '../../action'
import { changeWorkspace } from '../../lists/changing'
import { getRecord } from '../../lists/records'
import { requireRight, workspaceTarget } from '../../rights/rights'

export default defineAction('UPDATE_WORKSPACE_VISIBILITY', ({ identifiers: { id }, payload, ...call }) => {
  requireRight(call, workspaceTarget(id), neededRights.UPDATE_WORKSPACE_VISIBILITY)
  return changeWorkspace(call, id, mergeChange(getRecord(call.database, 'workspaces', id), payload))
})
