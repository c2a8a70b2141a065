import { defineAction } from '../../action'
import { listTarget } from '../../rights/rights'
import { requireLiveWorkspace, requireMayArchive } from '../archive'
import { changeList } from '../changing'
import { getRecord } from '../records'
import { showList } from '../show-list'

export default defineAction('RESTORE_LIST', ({ identifiers: { id }, ...call }) => {
  requireMayArchive(call, listTarget(id))
  requireLiveWorkspace(call.database, getRecord(call.database, 'lists', id).workspaceId)
  const { result, changes } = changeList(call, id, { deprecated_at: null })
  return { result: showList(call, result), changes }
})
