/*
 * Renames a file by way of an action and answers, also on a repeat, with the entry of the
 * identifiers as the caller sees it.
 */
import type { ListEntry } from '#contract/entries'
import { defineAction } from '../../action'
import { readSeen } from '../sight'
import { renameFile } from './files-of-entries'

export default defineAction(
  'UPDATE_LIST_ENTRY_FILE',
  ({ identifiers, payload, ...writing }) => {
    const { changes } = renameFile(writing, { ...payload, listId: identifiers.listId })
    return { result: readSeen(writing, identifiers) as ListEntry, changes }
  },
  { onRepeat: call => readSeen(call, call.identifiers) as ListEntry },
)
