import type { EntryMap } from '#contract/entries'
import { type CopyInList, makeCopies, nameCopies } from '#shared/entries/copy'
import { findEntries, readRules, uuidsOf } from '#shared/entries/rules'
import { getAllChildrenOfListEntry } from '#shared/entries/tree'
import { defineCopyingAction } from '../copying-action'
import { refuseCopyingTooMany } from '../entry-action'

export default defineCopyingAction('COPY_LIST_ENTRIES', {
  targetListIdOf: ({ identifiers: { listId } }) => listId,
  nameCopies(work, { identifiers: { listId }, payload }, makeUuid) {
    const { step, sight } = work
    const selected = work.select(payload, payload.shouldCopyAll ?? false, entry => !entry.deprecated_at)
    const copies = new Set(makeUuid && selected.map(makeUuid))
    const listEntryUuids = selected.filter(uuid => !copies.has(uuid))
    const { tree } = readRules(step, listId)
    // What is hidden below them stays behind: its copies would be this person's.
    const below = tree ? getAllChildrenOfListEntry(step, tree, ...findEntries(step, listId, listEntryUuids)) : []
    refuseCopyingTooMany(new Set([...listEntryUuids, ...uuidsOf(below)]).size)
    const hidden = new Set(sight.right.entryRestrictions ? uuidsOf(below.filter(entry => !sight.sees(entry))) : [])
    function entries(id: number): EntryMap {
      const list = step.entries(id)
      return id === listId
        ? { size: list.size, values: () => list.values(), get: uuid => (hidden.has(uuid) ? undefined : list.get(uuid)) }
        : list
    }
    const listEntryUuidMap = payload.listEntryUuidMap as CopyInList['listEntryUuidMap']
    return nameCopies(hidden.size ? { ...step, entries } : step, { listId, listEntryUuids, listEntryUuidMap, makeUuid })
  },
  copy: ({ step }, { identifiers: { listId } }, uuids, part) => makeCopies(step, listId, uuids, part),
})
