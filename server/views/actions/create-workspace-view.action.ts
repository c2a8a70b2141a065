import { defineAction } from '../../action'
import { at, workspaceViews } from '../shelves'
import { createView } from '../views'

export default defineAction('CREATE_WORKSPACE_VIEW', call =>
  createView(call, at(workspaceViews, call.identifiers.workspaceId), call.identifiers.uuid, {
    ...call.payload,
    isPublic: call.payload.isPublic ?? true,
  }),
)
