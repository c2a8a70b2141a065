import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { dropAccesses } from '../../accesses/accesses'
import { defineAction } from '../../action'
import { listTarget, requireRight } from '../../rights/rights'
import { eraseList } from '../erase'
import { getRecord } from '../records'

export default defineAction(
  'DELETE_LIST',
  ({ identifiers: { id }, ...call }) => {
    requireRight(call, listTarget(id), neededRights.DELETE_LIST, { evenIfArchived: true })
    const before = getRecord(call.database, 'lists', id)
    if (!before.deprecated_at) throw new TavrikError('NOT_ELIGIBLE', 'A list is archived before it is deleted')
    const accesses = dropAccesses(call, listTarget(id))
    eraseList(call.database, id)
    return { result: before, changes: [...accesses, { resource: 'LIST', before }] }
  },
  { onRepeat: () => null },
)
