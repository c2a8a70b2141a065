import { baseOf } from '#contract/base'
import { isChecklists } from '#shared/entries/check-values'
import { updateChecklists } from '#shared/entries/checklists'
import { TavrikError } from '#shared/errors/errors'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction(
  'UPDATE_CHECKLISTS_OF_LIST_ENTRY',
  (work, { identifiers: { listId, uuid }, payload: change }) => {
    const given = Array.isArray(change) ? [change] : [change?.checklists, baseOf(change ?? {}).values]
    if (!given.every(isChecklists)) throw new TavrikError('API_VALIDATION_FAILED', 'These are no checklists')
    work.refuseFillingIn()
    work.sight.getEntry(uuid)
    updateChecklists(work.step, { listId, uuid, change })
    return work.show(uuid)
  },
)
