import { defineAction } from '../../action'
import { listTarget } from '../../rights/rights'
import { changeList } from '../changing'
import { handOver } from '../hand-over'
import { showList } from '../show-list'

export default defineAction('TRANSFER_LIST_OWNERSHIP', ({ identifiers: { id }, payload: { userId }, ...call }) => {
  const accesses = handOver(call, listTarget(id), userId)
  const { result, changes } = changeList(call, id, { created_by: userId })
  return { result: showList(call, result), changes: [...changes, ...accesses] }
})
