import { handOverOwnership } from '../../accesses/accesses'
import { getAccount } from '../../accesses/persons'
import { checkAdmission } from '../../accesses/sharing'
import { defineAction } from '../../action'
import { changeWorkspace } from '../../lists/changing'
import { handOver } from '../../lists/hand-over'
import { findRight, permits, workspaceTarget } from '../../rights/rights'
import { isStaff } from '../../staff/is-staff'

export default defineAction('TRANSFER_WORKSPACE_OWNERSHIP', ({ identifiers: { id }, payload: { userId }, ...call }) => {
  const place = workspaceTarget(id)
  const isOwn = permits(findRight(call, place), 'transferOwnershipOfWorkspace')
  // For people who ask the platform's staff, whoever that is.
  const isByStaff = !isOwn && isStaff(call.caller)
  if (isByStaff) checkAdmission(call.database, place, getAccount(call.database, userId).id)
  const accesses = isByStaff ? handOverOwnership(call, place, userId) : handOver(call, place, userId)
  const { result, changes } = changeWorkspace(call, id, { created_by: userId })
  return { result, changes: [...changes, ...accesses] }
})
