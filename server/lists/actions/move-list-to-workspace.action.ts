import { withArrivedList } from '#shared/places/order'
import { defineAction } from '../../action'
import { placeLists, readListsIn } from '../changing'
import { getRecord } from '../records'
import { listPlace, requireRight, workspacePlace } from '../rights'

export default defineAction('MOVE_LIST_TO_WORKSPACE', ({ payload: { listId, workspaceId, beforeAnchorId }, ...call }) => {
  requireRight(call, listPlace(listId), 'moveListToAnotherWorkspace')
  requireRight(call, workspacePlace(workspaceId), 'createListsInWorkspace')
  const list = getRecord(call.database, 'lists', listId)
  return { result: null, changes: placeLists(call, withArrivedList(readListsIn(call.database, workspaceId), list, workspaceId, beforeAnchorId)) }
})
