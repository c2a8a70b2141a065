import { defineAction } from '../../action'
import { workspaceImages } from '../../lists/images'

export default defineAction('DELETE_WORKSPACE_COVER_IMAGE', call =>
  workspaceImages.remove(call, call.identifiers.id, 'coverImageId'),
)
