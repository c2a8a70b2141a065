/*
 * Sets out the uploads to a list or workspace, and the deletion of a workspace file, as test
 * cases. The outcome is read from the server and not from the device's store: through `gallery`,
 * or from the database for a file that no entry names yet. Each case sets its own `allowed`, since
 * the roles differ from action to action.
 */
import type { StoredFile } from '#contract/files'
import { admins, defineCases, listMembers, members } from './cases'
import type { ActionWorld } from './world'

const aFile = () => new File(['Milk'], 'shopping.txt', { type: 'text/plain' })
/**
 * Asks anew on each look, so files added since the last one are included. List and workspace ids
 * stand beside the name to show where a file belongs.
 */
const gallery =
  ({ ask, listId, workspaceId }: ActionWorld) =>
  async () =>
    (await ask('POST users/me/files', { listIds: [listId], workspaceIds: [workspaceId] })).files.map(file => [
      file.fileName,
      file.listId,
      file.workspaceId,
    ])
const usual = { offline: 'refused', canBeUndone: false } as const

export default defineCases({
  UPLOAD_LIST_FILE: {
    ...usual,
    allowed: [...listMembers, 'commentOnly', 'passwordGuest'],
    prepare: world => ({ identifiers: { listId: world.listId }, payload: { file: aFile() }, look: gallery(world) }),
  },
  UPLOAD_LIST_FILE_FOR_ELEMENT: {
    ...usual,
    allowed: [...members, 'ownEntries', 'passwordGuest'],
    prepare: world => ({
      identifiers: { listId: world.listId },
      payload: { file: aFile(), elementUUID: world.field('files').uuid },
      // Until an entry names it, it is shown nowhere.
      look: async () => world.runtime.database.prepare('SELECT fileName, homeListId FROM files ORDER BY id').all(),
    }),
  },
  UPLOAD_WORKSPACE_FILE: {
    ...usual,
    allowed: [...members, 'commentOnly'],
    prepare: world => ({ identifiers: { id: world.workspaceId }, payload: { file: aFile() }, look: gallery(world) }),
  },
  DELETE_WORKSPACE_FILE: {
    ...usual,
    allowed: admins,
    // The file is uploaded first because its id, needed in the payload, comes from the server.
    async prepare(world) {
      const { id: fileId } = await world.upload<StoredFile>(`workspaces/${world.workspaceId}/files`, aFile())
      return { identifiers: { id: world.workspaceId }, payload: { fileId }, look: gallery(world) }
    },
  },
})
