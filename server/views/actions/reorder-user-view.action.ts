import { defineAction } from '../../action'
import { at, readSeen, userViews } from '../shelves'
import { reorderViews } from '../views'

export default defineAction(
  'REORDER_USER_VIEW',
  call => reorderViews(call, at(userViews, call.user.id), call.payload),
  {
    onRepeat: call => readSeen(call, at(userViews, call.user.id)),
  },
)
