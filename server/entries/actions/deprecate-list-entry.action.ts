import { archiveEntries } from '#shared/entries/archive'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('DEPRECATE_LIST_ENTRY', (work, { identifiers: { listId, uuid }, payload }) => {
  const { removeEntriesFromReferences } = payload
  work.sight.getEntry(uuid)
  archiveEntries(work.step, { listId, listEntryUuids: [uuid], removeEntriesFromReferences })
  return work.updated(uuid)
})
