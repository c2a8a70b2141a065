import { neededRights } from '#contract/rights'
import { canTransferWorkspaceToApp } from '#shared/apps/app-rules'
import type { AppType } from '#shared/apps/apps'
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { changeWorkspace } from '../../lists/changing'
import { getRecord } from '../../lists/records'
import { requireRight, workspaceTarget } from '../../rights/rights'

export default defineAction('TRANSFER_WORKSPACE_APP_OWNERSHIP', ({ identifiers: { id }, payload, ...call }) => {
  const targetAppType = payload.targetAppType as AppType
  requireRight(call, workspaceTarget(id), neededRights.TRANSFER_WORKSPACE_APP_OWNERSHIP)
  const workspace = getRecord(call.database, 'workspaces', id)
  if (!canTransferWorkspaceToApp({ workspace, targetAppType })) throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP')
  return changeWorkspace(call, id, { ownerAppType: targetAppType })
})
