import { neededRights } from '#contract/rights'
import { readColumns } from '#shared/queries/kanban'
import { moveColumn } from '#shared/views/order'
import { defineAction } from '../../action'
import { getVisibleList, seesSomeOnly } from '../../entries/visible-list'
import { readBoardSurroundings } from '../../queries/boards'
import { findColumnOrder, keepUnseenColumns, writeColumnOrder } from '../column-orders'
import { readShownOrder } from '../column-sight'
import { getElementFor } from '../elements'

export default defineAction(
  'SORT_CATEGORIES',
  call => {
    const { database, now, payload } = call
    const { listId, elementId } = call.identifiers
    const element = getElementFor(call, neededRights.SORT_CATEGORIES, listId, elementId)
    const { right, list, sees } = getVisibleList(call, listId)
    const columns = readColumns(element, [...list.values()].filter(sees), readBoardSurroundings(call, listId))
    const before = findColumnOrder(database, listId, elementId)
    const moved = moveColumn(columns, payload)
    const sortedCategoryIds = seesSomeOnly(right) ? keepUnseenColumns(before, columns, moved) : moved
    const after = { listId, elementId, sortedCategoryIds }
    writeColumnOrder(database, after, now)
    return {
      result: { ...after, sortedCategoryIds: moved },
      changes: [{ resource: 'CATEGORY_SORT_ORDER', before, after }],
    }
  },
  { onRepeat: readShownOrder },
)
