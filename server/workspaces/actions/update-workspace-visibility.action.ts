import { defineAction } from '../../action'
import { changeWorkspace } from '../../lists/changing'
import { requireRight, workspacePlace } from '../../lists/rights'

export default defineAction('UPDATE_WORKSPACE_VISIBILITY', ({ identifiers: { id }, payload: { visibility }, ...call }) => {
  requireRight(call, workspacePlace(id), 'updateWorkspaceVisibility')
  return changeWorkspace(call, id, { visibility })
})
