import { canTransferListToApp } from '#shared/app-rules'
import type { AppType } from '#shared/apps'
import { TavrikError } from '#shared/errors'
import { defineAction } from '../../action'
import { changeList } from '../changing'
import { getRecord } from '../records'
import { listPlace, requireRight } from '../rights'

export default defineAction('TRANSFER_LIST_APP_OWNERSHIP', ({ identifiers: { id }, payload, ...call }) => {
  const targetAppType = payload.targetAppType as AppType
  requireRight(call, listPlace(id), 'updateList')
  if (!canTransferListToApp({ list: getRecord(call.database, 'lists', id), targetAppType })) throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP')
  return changeList(call, id, { ownerAppType: targetAppType })
})
