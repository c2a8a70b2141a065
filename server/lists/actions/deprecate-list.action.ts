import { defineAction } from '../../action'
import { listTarget } from '../../rights/rights'
import { requireMayArchive } from '../archive'
import { changeList } from '../changing'
import { isListWorkedOn } from '../left-to-others'
import { getRecord } from '../records'
import { showList } from '../show-list'

/** What somebody else has archived a moment before stays as it is. */
export default defineAction('DEPRECATE_LIST', ({ identifiers: { id }, ...call }) => {
  requireMayArchive(call, listTarget(id))
  const { deprecated_at: before } = getRecord(call.database, 'lists', id)
  const deprecated_at = before ?? (isListWorkedOn(call, id) ? null : call.now)
  const { result, changes } = changeList(call, id, { deprecated_at })
  return { result: showList(call, result), changes }
})
