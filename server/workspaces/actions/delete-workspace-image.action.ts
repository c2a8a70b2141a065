import { defineAction } from '../../action'
import { workspaceImages } from '../../lists/images'

export default defineAction('DELETE_WORKSPACE_IMAGE', call =>
  workspaceImages.remove(call, call.identifiers.id, 'imageId'),
)
