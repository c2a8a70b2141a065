import { baseOf } from '#contract/base'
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
    requireRight(call, workspaceTarget(id), neededRights.REORDER_WORKSPACES_OF_WORKSPACE)
    const isThere = findRecord(call.database, 'workspaces', call.payload.toSortId)?.parentWorkspaceId === id
    if (!isThere && !baseOf(call.payload).undoes) throw new TavrikError('NOT_FOUND')
    return { result: readParent(call), changes: reorderChildren(call, id, call.payload, 1) }
  },
  { onRepeat: readParent },
)
