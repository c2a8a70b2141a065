import { createEntry } from '#shared/entries/create'
import { defineEntryAction } from '../entry-action'
import { fillForSight, requireSight } from '../in-sight'

export default defineEntryAction('CREATE_LIST_ENTRY', (work, { identifiers: { listId, uuid }, payload, ...call }) => {
  createEntry(work.step, { listId, uuid, values: fillForSight(work, call, work.answers(payload)) })
  requireSight(work, uuid)
  return work.show(uuid)
})
