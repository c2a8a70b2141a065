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
    const { toSortId, beforeAnchorId } = call.payload
    requireRight(call, workspaceTarget(call.identifiers.id), neededRights.REORDER_LISTS_OF_WORKSPACE)
    const lists = readListsIn(call.database, call.identifiers.id)
    if (!lists.some(({ id }) => id === toSortId)) throw new TavrikError('NOT_FOUND')
    return { result: readWorkspace(call), changes: placeLists(call, withMoved(lists, toSortId, beforeAnchorId)) }
  },
  { onRepeat: readWorkspace },
)
