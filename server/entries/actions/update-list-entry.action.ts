import { omit } from 'es-toolkit'
import { updateEntry } from '#shared/entries/update'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction(
  'UPDATE_LIST_ENTRY',
  'updateListEntries',
  (work, { identifiers: { listId, uuid }, payload }) => {
    const before = work.sight.getEntry(uuid)
    const { seen, keepsSubtasks } = { ...payload }
    const values = work.answers(omit(payload, ['seen', 'keepsSubtasks']), { before })
    updateEntry(work.step, { listId, uuid, values: { ...values, seen, keepsSubtasks: keepsSubtasks === true } })
    return work.updated(uuid)
  },
)
