import { createEntry } from '#shared/entries/create'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction(
  'SUBMIT_LIST_ENTRY_FORM',
  'createListEntries',
  (work, { identifiers: { listId, uuid }, payload: { entry } }) => {
    createEntry(work.step, { listId, uuid, values: work.values(entry) })
    return work.show(uuid)
  },
)
