import { defineAction } from '../../action'
import { listTarget } from '../../rights/rights'
import { requireLiveWorkspace, requireMayArchive } from '../archive'
import { changeList } from '../changing'
import { findTimeLeft } from '../left-to-others'
import { getRecord } from '../records'
import { showList } from '../show-list'

export default defineAction('RESTORE_LIST', ({ identifiers: { id }, ...call }) => {
  requireMayArchive(call, listTarget(id))
  const list = getRecord(call.database, 'lists', id)
  requireLiveWorkspace(call.database, list.workspaceId)
  const deprecated_at = findTimeLeft(call, list, { listId: id, workspaceId: list.workspaceId })
  const { result, changes } = changeList(call, id, { deprecated_at })
  return { result: showList(call, result), changes }
})
