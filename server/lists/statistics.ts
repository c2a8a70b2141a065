import type { ListStatistics } from '#contract/lists'
import { findAccesses } from '../accesses/records'
import { getSight } from '../entries/sight'
import { type From, listPlace, permits } from './rights'

/** Nothing is counted that this person could not count himself. */
export function readStatistics(from: From, listId: number): ListStatistics {
  const { list, elements, right, sees } = getSight(from, listId)
  const entries = [...list.values()].filter(sees)
  const archived = entries.filter(({ deprecated_at }) => deprecated_at).length
  const accesses = permits(right, 'getListAccesses') ? findAccesses(from.database, listPlace(listId)) : []
  return {
    listEntries: entries.length - archived,
    deprecatedListEntries: archived,
    listElements: elements.length,
    userListAccesses: accesses.filter(({ userId }) => userId).length,
    groupListAccesses: accesses.filter(({ groupId }) => groupId).length,
  }
}
