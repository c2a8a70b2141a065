import { mapAddresses } from '#shared/documents/addresses'
import { isEmpty } from '#shared/documents/content'
import { defineBelongings } from '../belongings/define-belongings'
import { makeFileCopier } from '../files/copy'
import { readContent, writeContent } from './documents'

export default defineBelongings({
  tables: ['documentUpdates', 'documentVersions'],
  entry: 'none',
  list: 'none',
  folder: {
    /** The text as it stands. Its versions stay with the original. */
    copied(call, { sourceWorkspaceId, targetWorkspaceId: workspaceId, translation }) {
      const content = readContent(call.database, sourceWorkspaceId)
      if (isEmpty(content)) return []
      const { copyNamed } = makeFileCopier(call, { workspaceId }, { workspaceIds: [sourceWorkspaceId] })
      const copy = mapAddresses(content, address => translation.apply(address, copyNamed))
      writeContent(call.database, workspaceId, copy)
      return []
    },
    deleted: 'follows',
  },
})
