import { restoreEntries } from '#shared/entries/archive'
import { takeFormerPlace } from '../../recurrence/occurrences'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('RESTORE_LIST_ENTRY', (work, { database, identifiers: { listId, uuid } }) => {
  // One that lives already is written as it is: so it belongs to what changed, and a repeat can answer with it.
  const entry = work.step.put(work.sight.getEntry(uuid))
  const occurrence = takeFormerPlace(database, work.step, entry)
  restoreEntries(work.step, {
    listId,
    listEntryUuids: [uuid],
    references: occurrence ? { [uuid]: { occurrence } } : {},
  })
  return work.updated(uuid)
})
