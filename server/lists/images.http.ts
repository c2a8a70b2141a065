import { defineHttp } from '../routes'
import { listOf, workspaceOf } from './changing'
import { listImages, workspaceImages } from './images'

export default defineHttp({
  'POST lists/:listAllId/image': call => listImages.receive(call, listOf(call).id, 'imageId'),
  'POST lists/:listAllId/cover-image': call => listImages.receive(call, listOf(call).id, 'coverImageId'),
  'POST workspaces/:workspaceAllId/image': call => workspaceImages.receive(call, workspaceOf(call).id, 'imageId'),
  'POST workspaces/:workspaceAllId/cover-image': call =>
    workspaceImages.receive(call, workspaceOf(call).id, 'coverImageId'),
})
