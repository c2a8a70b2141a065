import type { ListElement } from '#contract/lists'
import { type MoveToList, moveEntriesToList } from '#shared/entries/copy'
import { findEntries, readRules, uuidsOf } from '#shared/entries/rules'
import { getAllChildrenOfListEntry } from '#shared/entries/tree'
import { noteMapping } from '../../lists/mappings'
import { seesElement } from '../../lists/restrictions'
import { listTarget, requireRight } from '../../rights/rights'
import { defineEntryAction, refuseCopyingTooMany } from '../entry-action'
import { findSight } from '../visible-list'

export default defineEntryAction('MOVE_LIST_ENTRIES_TO_LIST', (work, { identifiers: { listId }, payload, ...call }) => {
  const { targetListId, shouldMoveAll = false, deprecateSourceEntries } = payload
  const { listEntryUuidMap, suggestionsMap } = payload as Pick<MoveToList, 'listEntryUuidMap' | 'suggestionsMap'>
  const there = requireRight(call, listTarget(targetListId), 'createListEntries')
  const sightThere = findSight(call, work.step.entries(targetListId))
  const isSeen = (element: ListElement) => seesElement(element.listId === listId ? work.sight.right : there, element)
  if (deprecateSourceEntries) requireRight(call, listTarget(listId), 'deprecateListEntries')
  const listEntryUuids = work.select(payload, shouldMoveAll, entry => !entry.deprecated_at)
  const { tree } = readRules(work.step, listId)
  const named = findEntries(work.step, listId, listEntryUuids)
  const below = tree ? getAllChildrenOfListEntry(work.step, tree, ...named) : []
  refuseCopyingTooMany(new Set([...listEntryUuids, ...uuidsOf(below)]).size)
  const created = moveEntriesToList(work.step, {
    listId,
    listEntryUuids,
    targetListId,
    listEntryUuidMap,
    suggestionsMap,
    deprecateSourceEntries,
    isSeen,
    sees: entry => (entry.listId === listId ? work.sight : sightThere)?.sees(entry) ?? false,
  })
  noteMapping(call, listId, targetListId, suggestionsMap)
  return created.map(({ uuid }) => work.show(uuid, targetListId))
})
