import { neededRights } from '#contract/rights'
import { withArrivedList } from '#shared/places/order'
import { isLeftToOthers } from '#shared/utils/merge'
import { defineAction } from '../../action'
import { listTarget, requireRight, workspaceTarget } from '../../rights/rights'
import { placeLists, readListsIn } from '../changing'
import { getRecord } from '../records'

export default defineAction('MOVE_LIST_TO_WORKSPACE', ({ payload, ...call }) => {
  const { listId, workspaceId, beforeAnchorId } = payload
  requireRight(call, listTarget(listId), neededRights.MOVE_LIST_TO_WORKSPACE)
  requireRight(call, workspaceTarget(workspaceId), 'createListsInWorkspace')
  const list = getRecord(call.database, 'lists', listId)
  if (isLeftToOthers(list, payload)) return { result: null, changes: [] }
  return {
    result: null,
    changes: placeLists(
      call,
      withArrivedList(readListsIn(call.database, workspaceId), list, workspaceId, beforeAnchorId),
    ),
  }
})
