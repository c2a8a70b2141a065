import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { withTopWorkspace } from '#shared/places/order'
import { canMoveWorkspace } from '#shared/places/tree'
import { isLeftToOthers } from '#shared/utils/merge'
import { readAccount } from '../../accounts/people'
import { defineAction } from '../../action'
import { changeWorkspace, readBranch } from '../../lists/changing'
import { getRecord } from '../../lists/records'
import { requireRight, workspaceTarget } from '../../rights/rights'
import { giveBranchTo, reorderChildren } from '../branch'

export default defineAction('MOVE_WORKSPACE_TO_WORKSPACE', ({ identifiers: { id }, payload, ...call }) => {
  const { parentWorkspaceId = null, beforeAnchorId = -1 } = payload
  const { database, user } = call
  requireRight(call, workspaceTarget(id), neededRights.MOVE_WORKSPACE_TO_WORKSPACE)
  const before = getRecord(database, 'workspaces', id)
  if (isLeftToOthers(before, payload)) return { result: before, changes: [] }
  if (parentWorkspaceId === null) {
    const sortedWorkspaceIds = withTopWorkspace(
      readAccount(database, user.id)?.settings.sortedWorkspaceIds,
      id,
      beforeAnchorId,
    )
    call.act('UPDATE_CURRENT_USER_SETTINGS', {}, { sortedWorkspaceIds })
    return changeWorkspace(call, id, { parentWorkspaceId })
  }

  requireRight(call, workspaceTarget(parentWorkspaceId), 'createWorkspaceInWorkspace')
  if (!canMoveWorkspace(readBranch(database, id), id, parentWorkspaceId))
    throw new TavrikError('NOT_ELIGIBLE', 'A workspace can not go inside itself')
  // Everybody around it could read along.
  if (isWorkspacePrivateChat(getRecord(database, 'workspaces', id)))
    throw new TavrikError('NOT_ELIGIBLE', 'A private chat lies in no workspace')
  const { organizationId } = getRecord(database, 'workspaces', parentWorkspaceId)
  const changes = [
    ...changeWorkspace(call, id, { parentWorkspaceId }).changes,
    ...giveBranchTo(call, id, organizationId),
    ...reorderChildren(call, parentWorkspaceId, { toSortId: id, beforeAnchorId }, 0),
  ]
  return { result: getRecord(database, 'workspaces', id), changes }
})
