import { archiveEntries } from '#shared/entries/archive'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('DEPRECATE_LIST_ENTRY', (work, { identifiers: { listId, uuid }, payload }) => {
  const { removeEntriesFromReferences } = payload
  const entry = work.sight.getEntry(uuid)
  // What somebody else has archived a moment before stays as it is.
  if (entry.deprecated_at) work.step.put(entry)
  else archiveEntries(work.step, { listId, listEntryUuids: [uuid], removeEntriesFromReferences })
  return work.updated(uuid)
})
