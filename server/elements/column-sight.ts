import { sortBy } from 'es-toolkit'
import type { CategorySortOrder } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { findVisibleList, seesSomeOnly } from '../entries/visible-list'
import { getRecord } from '../lists/records'
import { findRight, listTarget, type ReadContext } from '../rights/rights'
import { findColumnOrder } from './column-orders'

const keyOf = (ids: readonly number[]) => sortBy([...ids], [Number]).join('-')

/** For an action that has placed them before. */
export function readShownOrder({
  identifiers,
  ...from
}: ReadContext & { identifiers: { listId: number; elementId: number } }) {
  const order = findColumnOrder(from.database, identifiers.listId, identifiers.elementId)
  if (!order) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  return showColumnOrder(from, order)
}

/** A column of several categories tells that an entry holds them: it is for whoever sees such an entry. */
export function showColumnOrder(from: ReadContext, order: CategorySortOrder): CategorySortOrder {
  const { listId, elementId, sortedCategoryIds } = order
  const right = findRight(from, listTarget(listId))
  const sight = right && seesSomeOnly(right) ? findVisibleList(from, listId) : undefined
  if (!sight || sortedCategoryIds.every(ids => ids.length < 2)) return order
  const element = getRecord(from.database, 'elements', elementId)
  const key = `${element.uuid}_${typeNameOf(element) === 'Persons' ? 'persons' : 'categories'}`
  const seen = new Set<string>()
  for (const entry of sight.list.values())
    if (sight.sees(entry)) seen.add(keyOf(((entry as unknown as Record<string, unknown>)[key] as number[]) ?? []))
  return { ...order, sortedCategoryIds: sortedCategoryIds.filter(ids => ids.length < 2 || seen.has(keyOf(ids))) }
}
