import { omit } from 'es-toolkit'
import { updateEntry } from '#shared/entries/update'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction(
  'UPDATE_LIST_ENTRY',
  'updateListEntries',
  (work, { identifiers: { listId, uuid }, payload }) => {
    const before = work.sight.getEntry(uuid)
    const { seen } = { ...payload }
    const values = work.answers(seen ? omit(payload, ['seen']) : payload, { before })
    updateEntry(work.step, { listId, uuid, values: { ...values, seen } })
    return work.updated(uuid)
  },
)
