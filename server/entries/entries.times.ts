import { allElementsFilterId, dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { toISODateString } from '#shared/dates/days'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { readerOf } from '../accounts/people'
import { readArchivedElements, readElements } from '../elements/elements'
import { getRecord } from '../lists/records'
import { defineTimes, type TimesCall } from '../lists/times'
import { findRight, listTarget, permits } from '../rights/rights'
import { heldLists } from './held-lists'
import { findReferencedLists } from './referenced-lists'

const { EVERYTIME, CUSTOM, EMPTY, FILLED } = dateTimeFilterModi
const fixed: readonly unknown[] = [undefined, null, EVERYTIME, CUSTOM, EMPTY, FILLED]

/** No entry meets what a restriction asks of an archived field. Restored, it is asked again. */
function nameArchived({ database, id, right }: Pick<TimesCall, 'database' | 'id' | 'right'>): string {
  const live = readElements(database, id).map(element => element.id)
  const named = getAllFilterTerms(right.entryRestrictions?.filter).flatMap(({ elementId }) => elementId ?? [])
  if (named.includes(allElementsFilterId)) return live.join()
  return named.filter(elementId => !live.includes(elementId as number)).join()
}

/** Whoever doesn't see all fields sees none that is archived: restored, its values have to come to them. */
const nameUnseen = ({ database, id, right }: Pick<TimesCall, 'database' | 'id' | 'right'>): string | false =>
  Boolean(right.elementRestrictions) &&
  readArchivedElements(database, id)
    .map(element => element.id)
    .join()

/** Another name: other restrictions hold, or the day or the fields changed on which they rest. */
function nameSight(call: Pick<TimesCall, 'database' | 'caller' | 'id' | 'right'>): string {
  const { caller, right } = call
  const isDaily = getAllFilterTerms(right.entryRestrictions?.filter).some(({ dateType }) => !fixed.includes(dateType))
  const day = isDaily && toISODateString({ date: Date.now(), timezone: readerOf(caller).timezone })
  return [right.restrictionsId, nameArchived(call), nameUnseen(call), day].filter(Boolean).join(' ')
}

/**
 * Whoever sees only some entries of a list sees others whenever one changes there. Everybody else hears of each change
 * with the entry that refers there.
 */
export function nameReferenced({ database, caller, id }: Omit<TimesCall, 'right'>): string | null {
  const listIds = findReferencedLists(database, id)
  if (!listIds.length) return null
  return listIds
    .map(listId => {
      const right = findRight({ database, caller }, listTarget(listId))
      if (!right || !permits(right, 'getListEntries')) return ''
      return right.restrictionsId
        ? `${nameSight({ database, caller, id: listId, right })} ${heldLists(database).rows.findChangeTime(listId)}`
        : listId
    })
    .join()
}

/** A copy under another name is outdated. */
export function nameCopy(call: TimesCall): string {
  if (!permits(call.right, 'getListEntries')) return 'none'
  return call.right.restrictionsId ? nameSight(call) : 'all'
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
      listEntries: listEntries ?? getRecord(database, 'lists', id).created_at ?? null,
    }
  },
})
