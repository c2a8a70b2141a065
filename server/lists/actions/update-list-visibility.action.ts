import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { listTarget, requireRight } from '../../rights/rights'
import { changeList } from '../changing'

export default defineAction('UPDATE_LIST_VISIBILITY', ({ identifiers: { id }, payload: { visibility }, ...call }) => {
  requireRight(call, listTarget(id), neededRights.UPDATE_LIST_VISIBILITY)
  return changeList(call, id, { visibility })
})
