import type { BoardSurroundings } from '#shared/queries/kanban'
import { readSeenAccesses } from '../accesses/read'
import { readColumnOrders } from '../elements/column-orders'
import { getRecord } from '../lists/records'
import { findRight, listTarget, permits, type ReadContext, workspaceTarget } from '../rights/rights'

/** Members get a column only for whoever may know that they are members. */
export function readBoardSurroundings(from: ReadContext, listId: number): BoardSurroundings {
  const { database } = from
  return {
    categorySortOrders: readColumnOrders(database, listId),
    getAccesses() {
      const { visibility, workspaceId } = getRecord(database, 'lists', listId)
      const list = listTarget(listId)
      const workspace = workspaceTarget(workspaceId)
      const known = [
        permits(findRight(from, list), 'getListAccesses') && list,
        visibility === 1 && permits(findRight(from, workspace), 'getWorkspaceAccesses') && workspace,
      ]
      return known.map(place => (place ? readSeenAccesses(from, place) : []))
    },
  }
}
