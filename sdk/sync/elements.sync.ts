import type { CategorySortOrder, ListElement } from '#contract/lists'
import { takeCategorySortOrders, takeElements } from '../storage/merge'
import { defineReplicas, wholeKind } from './replicas'
import type { ListSubject } from './subjects'

const elements = wholeKind<ListSubject, ListElement[]>({
  time: 'listElements',
  mark: 'nextElementWatermark',
  resource: 'LIST_ELEMENTS',
  isFirst: true,
  load: ({ ask, subject }) => ask('GET lists/:listAllId/elements', { listAllId: subject.listId }),
  take: (step, { listId }, listElements) => takeElements(step, listId, listElements),
  uuids: 'all',
})

const categorySortOrders = wholeKind<ListSubject, CategorySortOrder[]>({
  time: 'categorySortOrders',
  mark: 'nextCategorySortOrderWatermark',
  resource: 'CATEGORY_SORT_ORDERS_PER_LIST',
  load: ({ ask, subject }) => ask('POST lists/:listAllId/category-sort-orders', {}, { listAllId: subject.listId }),
  take: (step, { listId }, orders) => takeCategorySortOrders(step, listId, orders),
})

export default defineReplicas({ list: { elements, categorySortOrders } })
