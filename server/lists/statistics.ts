import type { ListStatistics } from '#contract/lists'
import { findAccesses } from '../accesses/records'
import { getVisibleList } from '../entries/visible-list'
import { listTarget, permits, type ReadContext } from '../rights/rights'

/** Nothing is counted that this person could not count themselves. */
export function readStatistics(from: ReadContext, listId: number): ListStatistics {
  const { list, elements, right, sees } = getVisibleList(from, listId)
  const entries = [...list.values()].filter(sees)
  const archived = entries.filter(({ deprecated_at }) => deprecated_at).length
  const accesses = permits(right, 'getListAccesses') ? findAccesses(from.database, listTarget(listId)) : []
  return {
    listEntries: entries.length - archived,
    deprecatedListEntries: archived,
    listElements: elements.length,
    userListAccesses: accesses.filter(({ userId }) => userId).length,
    groupListAccesses: accesses.filter(({ groupId }) => groupId).length,
  }
}
