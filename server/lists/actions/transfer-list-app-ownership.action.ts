import { neededRights } from '#contract/rights'
import { canTransferListToApp } from '#shared/apps/app-rules'
import type { AppType } from '#shared/apps/apps'
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { listTarget, requireRight } from '../../rights/rights'
import { changeList } from '../changing'
import { getRecord } from '../records'

export default defineAction('TRANSFER_LIST_APP_OWNERSHIP', ({ identifiers: { id }, payload, ...call }) => {
  const targetAppType = payload.targetAppType as AppType
  requireRight(call, listTarget(id), neededRights.TRANSFER_LIST_APP_OWNERSHIP)
  if (!canTransferListToApp({ list: getRecord(call.database, 'lists', id), targetAppType }))
    throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP')
  return changeList(call, id, { ownerAppType: targetAppType })
})
