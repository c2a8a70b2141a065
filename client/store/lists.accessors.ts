import type { IdentifiersFor, PayloadOf } from '#contract/define'
import type { List } from '#contract/lists'
import type { Blocks } from './building-blocks'
import { oneOf } from './find-record'

const makeListAccessors = ({ makeLoader, makeLoaders, makeSubscribe, makeActionBuilder, makeBroadcast }: Blocks) => ({
  list({ id }: IdentifiersFor<'LIST'>) {
    if (id === undefined) console.error('tavrik.list: id is required')
    const identifiers = { id }
    const load = makeLoader('load', 'LIST', identifiers, 'long')
    return {
      load,
      loadStatistics: makeLoader('loadStatistics', 'LIST', identifiers, 'short'),
      ...makeLoaders('LIST', identifiers, ['loadCriticalPaths', 'loadExportedListFiles']),
      loadBackgrounds: makeLoader('loadForList', 'BACKGROUNDS', identifiers),
      subscribe: makeSubscribe({
        resource: 'LIST',
        identifiers,
        transform: ({ changes }) => oneOf<List>(changes, load),
      }),
      update: makeActionBuilder(identifiers, 'UPDATE_LIST'),
      updateVisibility: makeActionBuilder(identifiers, 'UPDATE_LIST_VISIBILITY'),
      updateBackground: makeActionBuilder(identifiers, 'UPDATE_LIST_BACKGROUND'),
      moveToWorkspace: ({ workspaceId, beforeAnchorId }: Omit<PayloadOf<'MOVE_LIST_TO_WORKSPACE'>, 'listId'>) =>
        makeActionBuilder({}, 'MOVE_LIST_TO_WORKSPACE')({ listId: id, workspaceId, beforeAnchorId }),
      deprecate: makeActionBuilder(identifiers, 'DEPRECATE_LIST'),
      restore: makeActionBuilder(identifiers, 'RESTORE_LIST'),
      delete: makeActionBuilder(identifiers, 'DELETE_LIST'),
      clone: makeActionBuilder(identifiers, 'CLONE_LIST'),
      migrate: makeActionBuilder(identifiers, 'MIGRATE_LIST_TYPE'),
      transferOwnership: makeActionBuilder(identifiers, 'TRANSFER_LIST_OWNERSHIP'),
      transferAppOwnership: makeActionBuilder(identifiers, 'TRANSFER_LIST_APP_OWNERSHIP'),
      uploadImage: makeActionBuilder(identifiers, 'UPLOAD_LIST_IMAGE'),
      deleteImage: makeActionBuilder(identifiers, 'DELETE_LIST_IMAGE'),
      uploadCoverImage: makeActionBuilder(identifiers, 'UPLOAD_LIST_COVER_IMAGE'),
      deleteCoverImage: makeActionBuilder(identifiers, 'DELETE_LIST_COVER_IMAGE'),
      ...makeBroadcast({ resource: 'LIST', identifiers }),
    }
  },
})
export default makeListAccessors

declare module '#client/store' {
  interface AccessorAreas {
    lists: ReturnType<typeof makeListAccessors>
  }
}
