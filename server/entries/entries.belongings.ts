import { memoize } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { neededRights } from '#contract/rights'
import { deleteEntries } from '#shared/entries/archive'
import { findEntry } from '#shared/entries/rules'
import type { ResourceChange } from '../action'
import { type BelongingContext, defineBelongings } from '../belongings/define-belongings'
import { findRight, listTarget, permits } from '../rights/rights'
import { changeEntries, type EntryWriteStep } from './step'

/** What is left of an entry in the archive of the list from which it was moved. */
function findOriginal(step: EntryWriteStep, { uuid, originData }: ListEntry): ListEntry | undefined {
  const { listId, uuid: originalUuid } = (originData ?? {}) as Partial<Pick<ListEntry, 'listId' | 'uuid'>>
  const original = listId && step.list(listId) ? findEntry(step, listId, originalUuid) : undefined
  // Anybody can write where an entry came from, but only a move writes where it went.
  return original?.deprecated_at && original.movedTo?.uuid === uuid ? original : undefined
}

/**
 * Whoever deletes an entry for good deletes it with all that it held, also where it was before, if they may do the same
 * there.
 */
function deleteOriginals(what: BelongingContext, entries: readonly ListEntry[]): ResourceChange[] {
  const mayDeleteIn = memoize((listId: number) =>
    permits(findRight(what, listTarget(listId)), neededRights.DELETE_LIST_ENTRY),
  )
  return changeEntries(what, step => {
    for (const entry of entries)
      for (let left = findOriginal(step, entry); left; left = findOriginal(step, left))
        if (mayDeleteIn(left.listId)) deleteEntries(step, { listId: left.listId, listEntryUuids: [left.uuid] })
  }).changes
}

/** Entries themselves, and what is noted of them, are written by the rules for entries, and copied by `cloneEntries`. */
export default defineBelongings({
  tables: ['entries', 'entryReferences', 'outdatedReferences', 'deletedEntries'],
  entry: {
    moved: 'follows',
    copied: 'follows',
    repeated: 'follows',
    archived: 'follows',
    restored: 'follows',
    deleted: deleteOriginals,
  },
  list: { copied: 'follows', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: 'none',
})
