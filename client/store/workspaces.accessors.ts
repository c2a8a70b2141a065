import type { IdentifiersFor, PayloadOf } from '#contract/define'
import type { Workspace } from '#contract/lists'
import type { Blocks } from './building-blocks'
import { oneOf } from './find-record'

const makeWorkspaceAccessors = ({ makeLoader, makeSubscribe, makeActionBuilder, makeBroadcast }: Blocks) => ({
  /** All that the person sees, each with its lists, and with the changes that are not sent yet. */
  getWorkspacesWithListsForMe: makeLoader('load', 'WORKSPACES_WITH_LISTS', {}),

  workspaces: () => ({
    loadDeprecated: makeLoader('loadDeprecated', 'WORKSPACES', {}),
    create: makeActionBuilder({}, 'CREATE_WORKSPACE'),
    ensurePrivateChat: makeActionBuilder({}, 'ENSURE_PRIVATE_CHAT'),
  }),

  workspace({ id }: IdentifiersFor<'WORKSPACE'>) {
    if (id === undefined) console.error('tavrik.workspace: id is required')
    const identifiers = { id }
    // Its lists change without a word on the workspace, so no answer is kept.
    const load = makeLoader('load', 'WORKSPACE', identifiers, 'short')
    return {
      load,
      subscribe: makeSubscribe({
        resource: 'WORKSPACE',
        identifiers,
        transform: ({ changes }) => oneOf<Workspace>(changes, load),
      }),
      createList: (list: Omit<PayloadOf<'CREATE_LIST'>, 'workspaceId'>) =>
        makeActionBuilder({}, 'CREATE_LIST')({ ...list, workspaceId: id }),
      reorderLists: makeActionBuilder(identifiers, 'REORDER_LISTS_OF_WORKSPACE'),
      reorderWorkspaces: makeActionBuilder(identifiers, 'REORDER_WORKSPACES_OF_WORKSPACE'),
      moveToWorkspace: makeActionBuilder(identifiers, 'MOVE_WORKSPACE_TO_WORKSPACE'),
      update: makeActionBuilder(identifiers, 'UPDATE_WORKSPACE'),
      updateVisibility: makeActionBuilder(identifiers, 'UPDATE_WORKSPACE_VISIBILITY'),
      deprecate: makeActionBuilder(identifiers, 'DEPRECATE_WORKSPACE'),
      restore: makeActionBuilder(identifiers, 'RESTORE_WORKSPACE'),
      clone: makeActionBuilder(identifiers, 'CLONE_WORKSPACE'),
      transferOwnership: makeActionBuilder(identifiers, 'TRANSFER_WORKSPACE_OWNERSHIP'),
      transferToOrganization: makeActionBuilder(identifiers, 'TRANSFER_WORKSPACE_TO_ORGANIZATION'),
      transferAppOwnership: makeActionBuilder(identifiers, 'TRANSFER_WORKSPACE_APP_OWNERSHIP'),
      uploadImage: makeActionBuilder(identifiers, 'UPLOAD_WORKSPACE_IMAGE'),
      deleteImage: makeActionBuilder(identifiers, 'DELETE_WORKSPACE_IMAGE'),
      uploadCoverImage: makeActionBuilder(identifiers, 'UPLOAD_WORKSPACE_COVER_IMAGE'),
      deleteCoverImage: makeActionBuilder(identifiers, 'DELETE_WORKSPACE_COVER_IMAGE'),
      uploadFile: makeActionBuilder(identifiers, 'UPLOAD_WORKSPACE_FILE'),
      deleteFile: makeActionBuilder(identifiers, 'DELETE_WORKSPACE_FILE'),
      ...makeBroadcast({ resource: 'WORKSPACE', identifiers }),
    }
  },
})
export default makeWorkspaceAccessors

declare module '#client/store' {
  interface AccessorAreas {
    workspaces: ReturnType<typeof makeWorkspaceAccessors>
  }
}
