import type { List } from '#contract/lists'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { toISODateString } from '#shared/dates/days'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { getRecord } from '../lists/records'
import { defineTimes, type TimesCall } from '../lists/times'
import { findRight, listTarget, permits } from '../rights/rights'
import { heldLists } from './held-lists'
import { findReferencedLists } from './referenced-lists'

const { EVERYTIME, CUSTOM, EMPTY, FILLED } = dateTimeFilterModi
const fixed: readonly unknown[] = [undefined, null, EVERYTIME, CUSTOM, EMPTY, FILLED]

/**
 * Whoever sees only some entries of a list sees others whenever one changes there. Everybody else hears of each change
 * with the entry that refers there.
 */
function nameReferenced({ database, caller, id }: TimesCall): string | null {
  const listIds = findReferencedLists(database, id)
  if (!listIds.length) return null
  return listIds
    .map(listId => {
      const right = findRight({ database, caller }, listTarget(listId))
      if (!permits(right, 'getListEntries')) return ''
      return right?.restrictionsId
        ? `${right.restrictionsId} ${heldLists(database).rows.findChangeTime(listId)}`
        : listId
    })
    .join()
}

/** A copy under another name is outdated: other restrictions hold, or the day changed on which they rest. */
function nameCopy({ caller: { user }, right }: TimesCall): string {
  if (!permits(right, 'getListEntries')) return 'none'
  if (!right.restrictionsId) return 'all'
  const isDaily = getAllFilterTerms(right.entryRestrictions?.filter).some(({ dateType }) => !fixed.includes(dateType))
  return isDaily
    ? `${right.restrictionsId} ${toISODateString({ date: Date.now(), timezone: user?.timezone })}`
    : right.restrictionsId
}

export default defineTimes({
  list(call) {
    const { database, id, right } = call
    const syncId = nameCopy(call)
    if (syncId === 'none') return { syncId }
    const references = nameReferenced(call)
    const { listEntries, deletedListEntries, listEntryCount } = database
      .prepare(
        `SELECT (SELECT MAX(updated_at) FROM entries WHERE listId = ?1) AS listEntries, (SELECT COUNT(*) FROM entries WHERE listId = ?1 AND deprecated_at IS NULL) AS listEntryCount,
        (SELECT MAX(deleted_at) FROM deletedEntries WHERE listId = ?1 AND (restrictionsId IS NULL OR restrictionsId = ?2)) AS deletedListEntries`,
      )
      .get(id, right.restrictionsId ?? '') as {
      listEntries: string | null
      deletedListEntries: string | null
      listEntryCount: number
    }
    // An empty list is copied too: else it could not be used offline.
    return {
      syncId,
      references,
      listEntryCount,
      deletedListEntries,
      listEntries: listEntries ?? (getRecord(database, 'lists', id) as List).created_at ?? null,
    }
  },
})
