import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { changeWorkspace } from '../../lists/changing'
import { getRecord } from '../../lists/records'
import { organizationTarget, requireRight, requireRightOrManagement, workspaceTarget } from '../../rights/rights'
import { giveBranchTo } from '../branch'

/** The workspace around it stays behind, so it comes to the top. */
export default defineAction(
  'TRANSFER_WORKSPACE_TO_ORGANIZATION',
  ({ identifiers: { id }, payload: { organizationId }, ...call }) => {
    requireRightOrManagement(
      call,
      workspaceTarget(id),
      neededRights.TRANSFER_WORKSPACE_TO_ORGANIZATION,
      'transferOwnershipOfOrganizationResource',
    )
    requireRight(call, organizationTarget(organizationId), 'transferWorkspaceToOrganization')
    const isLeaving = getRecord(call.database, 'workspaces', id).organizationId !== organizationId
    const moved = isLeaving ? { organizationId, parentWorkspaceId: null } : {}
    const { result, changes } = changeWorkspace(call, id, moved)
    return { result, changes: [...changes, ...giveBranchTo(call, id, organizationId)] }
  },
)
