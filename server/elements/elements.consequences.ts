import { defineConsequences } from '../consequences'
import { asKnown } from '../core/as-known'
import { heldLists } from '../entries/held-lists'
import { findRecord } from '../lists/records'
import { seesElement } from '../lists/restrictions'
import { findRight, listTarget } from '../rights/rights'
import { showColumnOrder } from './column-sight'

export default defineConsequences({
  tell({ database, changes, tell, user }) {
    const listIds = new Set(
      changes.flatMap(
        ({ resource, before, after }) => (resource === 'LIST_ELEMENT' && (after ?? before)?.listId) || [],
      ),
    )
    for (const id of listIds) {
      // Two changes of one write bear the same time: a list that was opened between them would not notice the second.
      heldLists(database).outdateElements(id)
      tell.viewers('LIST', { id }, { messagetype: 'sync', modelName: 'elements', listIdentifier: id })
    }
    for (const { resource, after: data } of changes) {
      const element = resource === 'CATEGORY_SORT_ORDER' && data && findRecord(database, 'elements', data.elementId)
      if (!element) continue
      tell.viewers('LIST', { id: element.listId }, caller => {
        const right = findRight({ database, caller }, listTarget(element.listId))
        if (!right || !seesElement(right, element)) return undefined
        return {
          messagetype: 'push',
          modelName: 'categories-sort-order',
          action: 'update',
          data: showColumnOrder({ database, caller }, data),
          user: user && asKnown(user),
        }
      })
    }
  },
})
