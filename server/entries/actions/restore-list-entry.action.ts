import type { ListEntry } from '#contract/entries'
import { restoreEntries } from '#shared/entries/archive'
import { defineEntryAction } from '../entry-action'
import { readSeen } from '../sight'

export default defineEntryAction(
  'RESTORE_LIST_ENTRY',
  'deprecateListEntries',
  (work, { identifiers: { listId, uuid } }) => {
    work.entry(uuid)
    restoreEntries(work.step, { listId, listEntryUuids: [uuid] })
    return work.updated(uuid)
  },
  // One that lives already stays as it is, so it is none of the changes.
  { onRepeat: call => ({ entry: readSeen(call, call.identifiers) as ListEntry, entries: null }) },
)
