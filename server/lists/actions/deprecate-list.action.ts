import { defineAction } from '../../action'
import { requireMayArchive } from '../archive'
import { changeList } from '../changing'
import { getRecord } from '../records'
import { listPlace } from '../rights'

/** What somebody else has archived a moment before stays as it is. */
export default defineAction('DEPRECATE_LIST', ({ identifiers: { id }, ...call }) => {
  requireMayArchive(call, listPlace(id))
  return changeList(call, id, { deprecated_at: getRecord(call.database, 'lists', id).deprecated_at ?? call.now })
})
