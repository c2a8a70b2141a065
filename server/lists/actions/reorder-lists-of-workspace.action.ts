import { baseOf } from '#contract/base'
import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { withMoved } from '#shared/places/order'
import { type ActionCall, defineAction } from '../../action'
import { requireRight, workspaceTarget } from '../../rights/rights'
import { placeLists, readListsIn } from '../changing'
import { getRecord } from '../records'

const readWorkspace = ({ database, identifiers }: ActionCall<'REORDER_LISTS_OF_WORKSPACE'>) =>
  getRecord(database, 'workspaces', identifiers.id)

export default defineAction(
  'REORDER_LISTS_OF_WORKSPACE',
  call => {
    requireRight(call, workspaceTarget(call.identifiers.id), neededRights.REORDER_LISTS_OF_WORKSPACE)
    const lists = readListsIn(call.database, call.identifiers.id)
    const isThere = lists.some(({ id }) => id === call.payload.toSortId)
    // Somebody else may have taken it elsewhere since: an undo leaves it there.
    if (!isThere && !baseOf(call.payload).undoes) throw new TavrikError('NOT_FOUND')
    return { result: readWorkspace(call), changes: placeLists(call, withMoved(lists, call.payload)) }
  },
  { onRepeat: readWorkspace },
)
