import { defineAction } from '../../action'
import { at, listViews, readSeen } from '../shelves'
import { reorderViews } from '../views'

export default defineAction(
  'REORDER_LIST_VIEW',
  call => reorderViews(call, at(listViews, call.identifiers.listId), call.payload),
  {
    onRepeat: call => readSeen(call, at(listViews, call.identifiers.listId)),
  },
)
