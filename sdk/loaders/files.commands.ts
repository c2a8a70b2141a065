import { defineCommands } from '../interfaces'

export default defineCommands(({ tavrikFetch }) => ({
  loadWorkspaceFile: ({ workspaceId, fileId }) =>
    tavrikFetch('GET workspaces/:workspaceAllId/files/:fileAllId/model', {
      workspaceAllId: workspaceId,
      fileAllId: fileId,
    }),
}))
