import { restoreEntries } from '#shared/entries/archive'
import { defineEntryAction, divideSelection } from '../entry-action'

export default defineEntryAction(
  'RESTORE_LIST_ENTRIES',
  'deprecateListEntries',
  (work, { identifiers: { listId }, payload }) => {
    const { shouldRestoreAll = false } = payload
    restoreEntries(work.step, {
      listId,
      listEntryUuids: work.select(payload, shouldRestoreAll, entry => Boolean(entry.deprecated_at)),
    })
    return work.changedHere()
  },
  { divide: divideSelection('shouldRestoreAll', entry => Boolean(entry.deprecated_at)) },
)
