import type { ListEntry } from '#contract/entries'
import { defineAction } from '../../action'
import { renameFile } from '../files/files-of-entries'
import { readSeen } from '../visible-list'

export default defineAction(
  'UPDATE_LIST_ENTRY_FILE',
  ({ identifiers, payload, ...writing }) => {
    const { changes } = renameFile(writing, {
      ...payload,
      listId: identifiers.listId,
      listEntryUuid: identifiers.uuid,
    })
    return { result: readSeen(writing, identifiers) as ListEntry, changes }
  },
  { onRepeat: call => readSeen(call, call.identifiers) as ListEntry },
)
