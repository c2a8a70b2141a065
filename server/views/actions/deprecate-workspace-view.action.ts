import { defineAction } from '../../action'
import { archive, at, workspaceViews } from '../shelves'

export default defineAction('DEPRECATE_WORKSPACE_VIEW', call =>
  archive(call, at(workspaceViews, call.identifiers.workspaceId), call.identifiers.uuid),
)
