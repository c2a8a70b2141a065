/**
 * A question for entries of another list can name a saved filter there. Whoever makes such an entry fills the fields of the
 * filter, also where they may only write. So it counts only where somebody named it who may open the list to strangers:
 * else any of its readers could open what is hidden from them.
 */
import { neededRights } from '#contract/rights'
import type { ListView } from '#contract/views'
import { getReferencedListIdFromElement } from '#shared/expressions/formulas'
import { controlsOf } from '#shared/forms/pages'
import { isText } from '#shared/forms/stored'
import { viewTypes } from '#shared/views/view-types'
import type { Consequence } from '../consequences'
import { findRecords } from '../lists/records'
import { findRight, listTarget, permits, type ReadContext } from '../rights/rights'
import type { Database } from '../runtime'
import { listFilterTable } from '../views/records'
import { readFormPages } from './asked'

/** Also by questions whose field is archived: it may come back. */
const findNamed = (database: Database, form: ListView | undefined) =>
  form?.type === viewTypes.FORM
    ? controlsOf(readFormPages(database, form)).flatMap(({ elementId, filterUUID }) => {
        if (!elementId || !isText(filterUUID)) return []
        const [element] = findRecords(database, 'elements', 'id = ? AND listId = ?', elementId, form.listId)
        const listId = getReferencedListIdFromElement(element)
        return listId ? listFilterTable.findAll(database, 'uuid = ? AND listId = ?', filterUUID, listId) : []
      })
    : []

function mayOpen(from: ReadContext, listId: number): boolean {
  const right = findRight(from, listTarget(listId))
  return permits(right, neededRights.PUBLISH_LIST) && !right?.elementRestrictions
}

export function noteAskedFilters({ database, caller, changes }: Consequence): void {
  for (const { resource, before, after } of changes) {
    if (resource !== 'VIEW' || after?.type !== viewTypes.FORM) continue
    const named = findNamed(database, after)
    const filterIds = named.map(({ id }) => id)
    database
      .prepare('DELETE FROM askedFilters WHERE viewId = ? AND filterId NOT IN (SELECT value FROM json_each(?))')
      .run(after.id, JSON.stringify(filterIds))
    const known = findNamed(database, before).map(({ id }) => id)
    for (const { id, listId } of named)
      if (!known.includes(id) && mayOpen({ database, caller }, listId))
        database.prepare('INSERT OR IGNORE INTO askedFilters (viewId, filterId) VALUES (?, ?)').run(after.id, id)
  }
}
