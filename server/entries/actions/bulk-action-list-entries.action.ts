import { changeValuesOfEntries } from '#shared/entries/bulk'
import { TavrikError } from '#shared/errors'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('BULK_ACTION_LIST_ENTRIES', 'updateListEntries', (work, { identifiers: { listId }, payload }) => {
  const { listElementId, bulkAction, value, replaceWith, selectAll = false, returnLimit = 100 } = payload
  if (!work.sight.elements.some(({ id }) => id === listElementId)) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  const listEntryUuids = work.select(payload, selectAll, entry => !entry.deprecated_at)
  const changed = changeValuesOfEntries(work.step, { listId, listEntryUuids, listElementId, bulkAction, value, replaceWith })
  for (const { uuid } of changed) work.values(work.show(uuid))
  return changed.slice(0, returnLimit).map(({ uuid }) => work.show(uuid))
})
