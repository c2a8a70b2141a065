import { createEntries } from '#shared/entries/create'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction(
  'CREATE_LIST_ENTRIES_BULK',
  'createListEntries',
  (work, { identifiers: { listId }, payload }) => {
    const entries = payload.entries.map(entry => work.values(entry as object))
    return createEntries(work.step, { listId, entries }).map(({ uuid }) => work.show(uuid))
  },
)
