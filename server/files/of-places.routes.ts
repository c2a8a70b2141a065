import { listOf, workspaceOf } from '../lists/changing'
import { defineRoutes } from '../routes'
import { findExportedFiles, findFiles } from './gallery'
import { findReadable } from './rights'

export default defineRoutes({
  // It may have come from another place with the text that names it here.
  'GET lists/:listAllId/files/:fileAllId/model': call => ({
    ...findReadable(call, call.path.fileAllId),
    listId: listOf(call).id,
    workspaceId: null,
  }),
  'GET workspaces/:workspaceAllId/files/:fileAllId/model': call => ({
    ...findReadable(call, call.path.fileAllId),
    listId: null,
    workspaceId: workspaceOf(call).id,
  }),
  'DELETE workspaces/:workspaceAllId/files/:fileAllId'(call) {
    const { fileAllId } = call.path
    return call.act('DELETE_WORKSPACE_FILE', workspaceOf(call), {
      fileId: typeof fileAllId === 'number' ? fileAllId : findReadable(call, fileAllId).id,
    })
  },
  'POST users/me/files': call => findFiles(call, call.body),
  'POST lists/:listAllId/export-files': call => findExportedFiles(call, listOf(call).id, call.body),
})
