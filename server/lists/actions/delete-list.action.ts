import { TavrikError } from '#shared/errors'
import { dropAccesses } from '../../accesses/accesses'
import { defineAction } from '../../action'
import { noteFilesOfListGone } from '../../files/sweep'
import { eraseList } from '../erase'
import { getRecord } from '../records'
import { listPlace, requireRight } from '../rights'

export default defineAction(
  'DELETE_LIST',
  ({ identifiers: { id }, ...call }) => {
    requireRight(call, listPlace(id), 'deleteList', { evenIfArchived: true })
    const before = getRecord(call.database, 'lists', id)
    if (!before.deprecated_at) throw new TavrikError('NOT_ELIGIBLE', 'A list is archived before it is deleted')
    const accesses = dropAccesses(call, listPlace(id))
    noteFilesOfListGone(call.database, id)
    eraseList(call.database, id)
    return { result: before, changes: [...accesses, { resource: 'LIST', before }] }
  },
  { onRepeat: () => null },
)
