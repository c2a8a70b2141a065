import { deleteEntries } from '#shared/entries/archive'
import { defineEntryAction, divideSelection } from '../entry-action'

export default defineEntryAction(
  'DELETE_LIST_ENTRIES',
  (work, { identifiers: { listId }, payload }) => {
    const { shouldDeleteAll = false } = payload
    return deleteEntries(work.step, {
      listId,
      listEntryUuids: work.select(payload, shouldDeleteAll, entry => Boolean(entry.deprecated_at)),
    })
  },
  { divide: divideSelection('shouldDeleteAll', entry => Boolean(entry.deprecated_at)) },
)
