import { createEntry } from '#shared/entries/create'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('CREATE_LIST_ENTRY', (work, { identifiers: { listId, uuid }, payload }) => {
  createEntry(work.step, { listId, uuid, values: work.answers(payload) })
  return work.show(uuid)
})
