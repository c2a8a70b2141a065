import { updateEntry } from '#shared/entries/update'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction(
  'UPDATE_LIST_ENTRY',
  'updateListEntries',
  (work, { identifiers: { listId, uuid }, payload }) => {
    work.sight.getEntry(uuid)
    updateEntry(work.step, { listId, uuid, values: work.values(payload) })
    return work.updated(uuid)
  },
)
