import { defineBelongings } from '../belongings/define-belongings'
import { copyHolds } from './holds'

/** Files go where the records go that name them, and last as long as one of these: see `holds.ts`. */
export default defineBelongings({
  tables: ['files', 'fileHolds'],
  entry: {
    moved: 'follows',
    copied: 'follows',
    repeated: 'follows',
    archived: 'follows',
    restored: 'follows',
    deleted: 'follows',
  },
  list: { copied: 'follows', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: {
    copied({ database }, { sourceWorkspaceId, targetWorkspaceId }) {
      copyHolds(database, { holder: 'workspaces', holderId: sourceWorkspaceId }, targetWorkspaceId, {
        workspaceId: targetWorkspaceId,
      })
      return []
    },
    deleted: 'follows',
  },
})
