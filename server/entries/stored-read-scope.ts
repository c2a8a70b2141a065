/**
 * What somebody sees of a list's entries as they are stored. It asks the database, not the list in memory: that may be in
 * the middle of a change, and is not to be opened anew then.
 */
import { compileStoredFilter } from '#shared/filters/stored-filter'
import { seesElement } from '#shared/lists/sees-element'
import { readerOf } from '../accounts/people'
import { readArchivedElements, readElements } from '../elements/elements'
import { findRight, listTarget, permits, type ReadContext, type Right } from '../rights/rights'
import { heldLists } from './held-lists'
import { isTooHeavy } from './restriction-weight'

export interface StoredReadScope {
  right: Right
  seesField(uuid: string): boolean
  seesEntry(id: number): boolean
}

export function openStoredReadScope(from: ReadContext, listId: number): StoredReadScope | undefined {
  const { database } = from
  const right = findRight(from, listTarget(listId))
  if (!right || !permits(right, 'getListEntries')) return undefined
  const { entryRestrictions, elementRestrictions } = right
  const elements = entryRestrictions || elementRestrictions ? readElements(database, listId) : []
  const archived = elementRestrictions ? readArchivedElements(database, listId) : []
  const hidden = new Set([...elements, ...archived].flatMap(each => (seesElement(right, each) ? [] : each.uuid)))
  const elementsByUuid = Object.fromEntries(elements.map(element => [element.uuid, element]))
  const filter = entryRestrictions?.filter
  // Each list in memory has its own test of it, which this one must not take the place of.
  const sees = isTooHeavy(database, listId, filter ?? {})
    ? () => false
    : compileStoredFilter(filter, {
        listElementsByUuid: elementsByUuid,
        currentUser: readerOf(from.caller),
        userTagAssignments: [],
      })
  const find = database.prepare('SELECT uuid FROM entries WHERE id = ? AND listId = ?')
  return {
    right,
    seesField: uuid => !hidden.has(uuid),
    seesEntry(id) {
      if (!entryRestrictions) return true
      const uuid = find.get(id, listId)?.uuid as string | undefined
      const entry = uuid && heldLists(database).rows.find(listId, uuid)
      return Boolean(entry && sees(entry))
    },
  }
}
