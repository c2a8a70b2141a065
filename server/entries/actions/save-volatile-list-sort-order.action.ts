import { saveSortOrder } from '#shared/entries/save-sort-order'
import { TavrikError } from '#shared/errors/errors'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { permits } from '../../rights/rights'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('SAVE_VOLATILE_LIST_SORT_ORDER', (work, { identifiers: { listId }, payload }) => {
  const { right, elementsByUuid } = work.sight
  // It moves every entry, so whoever does not see all of them has no say in it.
  if (!permits(right, 'getListEntries') || right.entryRestrictions) throw new TavrikError('FORBIDDEN')
  saveSortOrder({ ...work.step, elements: () => elementsByUuid }, { listId, orderBy: payload.orderBy as OrderBy })
  return { isSaved: true }
})
