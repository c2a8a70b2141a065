import { neededRights } from '#contract/rights'
import { mergeChange } from '#shared/utils/merge'
import { defineAction } from '../../action'
import { listTarget, requireRight } from '../../rights/rights'
import { changeList } from '../changing'
import { getRecord } from '../records'

export default defineAction('UPDATE_LIST_VISIBILITY', ({ identifiers: { id }, payload, ...call }) => {
  requireRight(call, listTarget(id), neededRights.UPDATE_LIST_VISIBILITY)
  return changeList(call, id, mergeChange(getRecord(call.database, 'lists', id), payload))
})
