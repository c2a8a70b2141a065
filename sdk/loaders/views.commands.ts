import { defineCommands } from '../interfaces'

export default defineCommands(({ inMemoryDb }) => ({
  async setLastUsedWorkspaceView({ workspaceId, viewUuid }) {
    await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId })
    await inMemoryDb.update(step => step.set('LAST_USED_VIEW_UUID_PER_WORKSPACE', { workspaceId }, viewUuid))
    return null
  },
  async setLastUsedUserView({ viewUuid }) {
    await inMemoryDb.update(step => step.set('LAST_USED_USER_VIEW_UUID', {}, viewUuid))
    return null
  },
}))
