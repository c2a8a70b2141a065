import { groupBy } from 'es-toolkit'
import type { Category } from '#contract/lists'
import { seesElement } from '#shared/lists/sees-element'
import type { ResourceChange } from '../action'
import { type Consequence, defineConsequences } from '../consequences'
import { asKnown } from '../core/as-known'
import { heldLists } from '../entries/held-lists'
import { changeRecord, findRecord } from '../lists/records'
import { findRight, listTarget } from '../rights/rights'
import { showColumnOrder } from './column-sight'
import { readElements } from './elements'

/**
 * When a text became labels, those that only archived entries said were offered to nobody. Once such an entry is back, its
 * label is one like the others: else a board calls it unknown.
 */
function offerLabelsOfRestored({ database, now, changes }: Consequence): ResourceChange[] {
  const restored = changes.flatMap(({ resource, before, after }) =>
    resource === 'LIST_ENTRY' && before?.deprecated_at && after && !after.deprecated_at ? after : [],
  )
  return Object.entries(groupBy(restored, ({ listId }) => listId)).flatMap(([listId, entries]) =>
    readElements(database, Number(listId)).flatMap((before): ResourceChange[] => {
      const categories = before.elementData?.predefinedCategories ?? []
      // Whoever deletes a label does so later.
      const isUnoffered = ({ deprecated_at }: Category) => Boolean(deprecated_at) && deprecated_at === before.created_at
      if (!categories.some(isUnoffered)) return []
      const held = new Set(entries.flatMap(entry => entry[`${before.uuid}_categories`] ?? []))
      const isBack = (category: Category) => isUnoffered(category) && held.has(category.id as number)
      if (!categories.some(isBack)) return []
      const predefinedCategories = categories.map(each => (isBack(each) ? { ...each, deprecated_at: null } : each))
      const elementData = { ...before.elementData, predefinedCategories }
      const after = changeRecord(database, 'elements', before.id, { elementData, updated_at: now })
      return [{ resource: 'LIST_ELEMENT', before, after }]
    }),
  )
}

export default defineConsequences({
  record: offerLabelsOfRestored,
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
