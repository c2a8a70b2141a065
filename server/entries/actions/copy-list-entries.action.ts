import type { EntryMap } from '#contract/entries'
import { type CopyInList, copyEntries } from '#shared/entries/copy'
import { findEntries, readRules, uuidsOf } from '#shared/entries/rules'
import { getAllChildrenOfListEntry } from '#shared/entries/tree'
import { defineEntryAction, refuseCopyingTooMany } from '../entry-action'

export default defineEntryAction('COPY_LIST_ENTRIES', (work, { identifiers: { listId }, payload }) => {
  const listEntryUuids = work.select(payload, payload.shouldCopyAll ?? false, entry => !entry.deprecated_at)
  const { step, sight } = work
  const listEntryUuidMap = payload.listEntryUuidMap as CopyInList['listEntryUuidMap']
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
  return copyEntries(hidden.size ? { ...step, entries } : step, { listId, listEntryUuids, listEntryUuidMap }).map(
    ({ uuid }) => work.show(uuid),
  )
})
