import { copyEntries } from '#shared/entries/copy'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('COPY_LIST_ENTRIES', 'createListEntries', (work, { identifiers: { listId }, payload }) => {
  const listEntryUuids = work.select(payload, payload.shouldCopyAll ?? false, entry => !entry.deprecated_at)
  return copyEntries(work.step, { listId, listEntryUuids }).map(({ uuid }) => work.show(uuid))
})
