import { archiveEntries } from '#shared/entries/archive'
import { defineEntryAction, divideSelection } from '../entry-action'

export default defineEntryAction(
  'DEPRECATE_LIST_ENTRIES',
  (work, { identifiers: { listId }, payload }) => {
    const { shouldDeleteAll = false, removeEntriesFromReferences } = payload
    const listEntryUuids = work.select(payload, shouldDeleteAll, entry => !entry.deprecated_at)
    archiveEntries(work.step, { listId, listEntryUuids, removeEntriesFromReferences })
    return work.changedHere()
  },
  { divide: divideSelection('shouldDeleteAll', entry => !entry.deprecated_at) },
)
