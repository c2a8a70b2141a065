import { neededRights } from '#contract/rights'
import { withArrivedList } from '#shared/places/order'
import { defineAction } from '../../action'
import { listTarget, requireRight, workspaceTarget } from '../../rights/rights'
import { placeLists, readListsIn } from '../changing'
import { getRecord } from '../records'

export default defineAction(
  'MOVE_LIST_TO_WORKSPACE',
  ({ payload: { listId, workspaceId, beforeAnchorId }, ...call }) => {
    requireRight(call, listTarget(listId), neededRights.MOVE_LIST_TO_WORKSPACE)
    requireRight(call, workspaceTarget(workspaceId), 'createListsInWorkspace')
    const list = getRecord(call.database, 'lists', listId)
    return {
      result: null,
      changes: placeLists(
        call,
        withArrivedList(readListsIn(call.database, workspaceId), list, workspaceId, beforeAnchorId),
      ),
    }
  },
)
