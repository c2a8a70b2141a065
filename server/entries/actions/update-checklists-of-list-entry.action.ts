import { isChecklists } from '#shared/entries/check-values'
import { updateChecklists } from '#shared/entries/checklists'
import { TavrikError } from '#shared/errors/errors'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction(
  'UPDATE_CHECKLISTS_OF_LIST_ENTRY',
  'updateListEntries',
  (work, { identifiers: { listId, uuid }, payload: checklists }) => {
    if (!isChecklists(checklists)) throw new TavrikError('API_VALIDATION_FAILED', 'These are no checklists')
    work.sight.getEntry(uuid)
    updateChecklists(work.step, { listId, uuid, checklists })
    return work.show(uuid)
  },
)
