import { defineAction } from '../../action'
import { at, workspaceViews } from '../shelves'
import { updateView } from '../views'

export default defineAction('UPDATE_WORKSPACE_VIEW', call =>
  updateView(call, at(workspaceViews, call.identifiers.workspaceId), call.identifiers.uuid, call.payload),
)
