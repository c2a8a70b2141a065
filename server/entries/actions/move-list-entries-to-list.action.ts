import type { ListElement } from '#contract/lists'
import { type CopyingToList, isMoving, type MoveToList, moveNamed, nameMoved } from '#shared/entries/copy'
import { findEntries, readRules, uuidsOf } from '#shared/entries/rules'
import { getAllChildrenOfListEntry } from '#shared/entries/tree'
import { TavrikError } from '#shared/errors/errors'
import { seesElement } from '#shared/lists/sees-element'
import type { ActionCall } from '../../action'
import { noteMapping } from '../../lists/mappings'
import { listTarget, requireRight } from '../../rights/rights'
import { defineCopyingAction } from '../copying-action'
import { refuseCopyingTooMany, type Work } from '../entry-action'
import { findReadScope } from '../visible-list'

/** Of one entry. They go along in one step, and hold up others for a second. */
const maxComments = 5000

function openMove(
  { step, sight }: Work,
  { identifiers: { listId }, payload, ...call }: ActionCall<'MOVE_LIST_ENTRIES_TO_LIST'>,
): CopyingToList {
  const { targetListId, deprecateSourceEntries } = payload
  const there = requireRight(call, listTarget(targetListId), 'createListEntries')
  const sightThere = findReadScope(call, step.entries(targetListId))
  if (deprecateSourceEntries) requireRight(call, listTarget(listId), 'deprecateListEntries')
  return {
    listId,
    targetListId,
    suggestionsMap: payload.suggestionsMap as MoveToList['suggestionsMap'],
    deprecateSourceEntries,
    isSeen: (element: ListElement) => seesElement(element.listId === listId ? sight.right : there, element),
    sees: entry => (entry.listId === listId ? sight : sightThere)?.sees(entry) ?? false,
  }
}

export default defineCopyingAction('MOVE_LIST_ENTRIES_TO_LIST', {
  targetListIdOf: ({ payload }) => payload.targetListId,
  isMove: ({ payload }) => payload.deprecateSourceEntries === true,
  nameCopies(work, call, makeUuid) {
    const { step } = work
    const move = openMove(work, call)
    const { shouldMoveAll = false, ...payload } = call.payload
    const listEntryUuidMap = payload.listEntryUuidMap as MoveToList['listEntryUuidMap']
    const listEntryUuids = work.select(payload, shouldMoveAll, entry => isMoving(entry, { listEntryUuidMap, makeUuid }))
    const { tree } = readRules(step, move.listId)
    const named = findEntries(step, move.listId, listEntryUuids)
    const below = tree ? getAllChildrenOfListEntry(step, tree, ...named) : []
    refuseCopyingTooMany(new Set([...listEntryUuids, ...uuidsOf(below)]).size)
    if ([...named, ...below].some(({ comment_count }) => (comment_count ?? 0) > maxComments))
      throw new TavrikError('API_LIMIT_EXCEEDED', `An entry with over ${maxComments} comments stays in its list`)
    return nameMoved(step, { ...move, listEntryUuids, listEntryUuidMap, makeUuid })
  },
  copy(work, call, uuids, part, leaving) {
    const move = openMove(work, call)
    const created = moveNamed(work.step, move, uuids, part, leaving)
    noteMapping(call, move.listId, move.targetListId, move.suggestionsMap)
    return created
  },
})
