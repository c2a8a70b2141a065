import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { mergeChange } from '#shared/utils/merge'
import { defineAction } from '../../action'
import { readBackgroundsOfList } from '../../backgrounds/backgrounds'
import { listTarget, requireRight } from '../../rights/rights'
import { changeList } from '../changing'
import { getRecord } from '../records'

export default defineAction('UPDATE_LIST_BACKGROUND', ({ identifiers: { id }, payload, ...call }) => {
  const { backgroundId } = payload
  requireRight(call, listTarget(id), neededRights.UPDATE_LIST_BACKGROUND)
  if (backgroundId !== null && !readBackgroundsOfList(call.database, id).some(each => each.id === backgroundId))
    throw new TavrikError('NOT_FOUND')
  return changeList(call, id, mergeChange(getRecord(call.database, 'lists', id), payload))
})
