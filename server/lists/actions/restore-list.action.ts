import { defineAction } from '../../action'
import { requireLiveWorkspace, requireMayArchive } from '../archive'
import { changeList } from '../changing'
import { getRecord } from '../records'
import { listPlace } from '../rights'

export default defineAction('RESTORE_LIST', ({ identifiers: { id }, ...call }) => {
  requireMayArchive(call, listPlace(id))
  requireLiveWorkspace(call.database, getRecord(call.database, 'lists', id).workspaceId)
  return changeList(call, id, { deprecated_at: null })
})
