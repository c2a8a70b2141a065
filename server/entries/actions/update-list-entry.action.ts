import { updateEntry } from '#shared/entries/update'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction(
  'UPDATE_LIST_ENTRY',
  'updateListEntries',
  (work, { identifiers: { listId, uuid }, payload }) => {
    const before = work.sight.getEntry(uuid)
    updateEntry(work.step, { listId, uuid, values: work.answers(payload, { before }) })
    return work.updated(uuid)
  },
)
