import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { type ActionCall, defineAction } from '../../action'
import { findRecord, getRecord } from '../../lists/records'
import { requireRight, workspaceTarget } from '../../rights/rights'
import { reorderChildren } from '../branch'

const readParent = ({ database, identifiers }: ActionCall<'REORDER_WORKSPACES_OF_WORKSPACE'>) =>
  getRecord(database, 'workspaces', identifiers.id)

export default defineAction(
  'REORDER_WORKSPACES_OF_WORKSPACE',
  call => {
    const { id } = call.identifiers
    const { toSortId, beforeAnchorId } = call.payload
    requireRight(call, workspaceTarget(id), neededRights.REORDER_WORKSPACES_OF_WORKSPACE)
    if (findRecord(call.database, 'workspaces', toSortId)?.parentWorkspaceId !== id) throw new TavrikError('NOT_FOUND')
    return { result: readParent(call), changes: reorderChildren(call, id, toSortId, beforeAnchorId, 1) }
  },
  { onRepeat: readParent },
)
