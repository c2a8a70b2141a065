import { defineAction } from '../../action'
import { at, readSeen, workspaceViews } from '../shelves'
import { reorderViews } from '../views'

export default defineAction(
  'REORDER_WORKSPACE_VIEW',
  call => reorderViews(call, at(workspaceViews, call.identifiers.workspaceId), call.payload),
  {
    onRepeat: call => readSeen(call, at(workspaceViews, call.identifiers.workspaceId)),
  },
)
