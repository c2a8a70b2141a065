import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { readColumns } from '#shared/queries/kanban'
import { moveColumn } from '#shared/views/order'
import { defineAction } from '../../action'
import { getVisibleList, seesSomeOnly } from '../../entries/visible-list'
import { readBoardSurroundings } from '../../queries/boards'
import { findColumnOrder, keepUnseenColumns, writeColumnOrder } from '../column-orders'
import { showColumnOrder } from '../column-sight'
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
  {
    onRepeat({ database, caller, identifiers: { listId, elementId } }) {
      const order = findColumnOrder(database, listId, elementId)
      if (!order) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
      return showColumnOrder({ database, caller }, order)
    },
  },
)
