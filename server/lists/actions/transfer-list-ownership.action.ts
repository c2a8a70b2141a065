import { defineAction } from '../../action'
import { changeList } from '../changing'
import { handOver } from '../hand-over'
import { listPlace } from '../rights'

export default defineAction('TRANSFER_LIST_OWNERSHIP', ({ identifiers: { id }, payload: { userId }, ...call }) => {
  const accesses = handOver(call, listPlace(id), userId)
  const { result, changes } = changeList(call, id, { created_by: userId })
  return { result, changes: [...changes, ...accesses] }
})
