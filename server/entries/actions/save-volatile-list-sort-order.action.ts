import { saveSortOrder } from '#shared/entries/save-sort-order'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('SAVE_VOLATILE_LIST_SORT_ORDER', 'updateListEntries', (work, { identifiers: { listId }, payload }) => {
  saveSortOrder(work.step, { listId, orderBy: payload.orderBy as OrderBy })
  return { isSaved: true }
})
