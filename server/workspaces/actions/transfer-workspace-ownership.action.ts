import { defineAction } from '../../action'
import { changeWorkspace } from '../../lists/changing'
import { handOver } from '../../lists/hand-over'
import { workspaceTarget } from '../../rights/rights'

export default defineAction('TRANSFER_WORKSPACE_OWNERSHIP', ({ identifiers: { id }, payload: { userId }, ...call }) => {
  const accesses = handOver(call, workspaceTarget(id), userId)
  const { result, changes } = changeWorkspace(call, id, { created_by: userId })
  return { result, changes: [...changes, ...accesses] }
})
