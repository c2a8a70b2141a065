import { restoreEntries } from '#shared/entries/archive'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('RESTORE_LIST_ENTRY', (work, { identifiers: { listId, uuid } }) => {
  // One that lives already is written as it is: so it belongs to what changed, and a repeat can answer with it.
  work.step.put(work.sight.getEntry(uuid))
  restoreEntries(work.step, { listId, listEntryUuids: [uuid] })
  return work.updated(uuid)
})
