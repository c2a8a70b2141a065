import { deleteEntries } from '#shared/entries/archive'
import { TavrikError } from '#shared/errors/errors'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('DELETE_LIST_ENTRY', (work, { identifiers: { listId, uuid } }) => {
  // It may be gone already: that is what was wanted.
  if (work.sight.list.get(uuid) && !work.sight.getEntry(uuid).deprecated_at)
    throw new TavrikError('NOT_ELIGIBLE', 'Only archived entries are deleted')
  deleteEntries(work.step, { listId, listEntryUuids: [uuid] })
  return { listId, uuid }
})
