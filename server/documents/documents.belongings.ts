import { isEmpty } from '#shared/documents/content'
import { defineBelongings } from '../belongings/define-belongings'
import { readContent, writeContent } from './documents'

export default defineBelongings({
  tables: ['documentUpdates', 'documentVersions'],
  entry: 'none',
  list: 'none',
  folder: {
    /** The text as it stands. Its versions stay with the original. */
    copied({ database }, { sourceWorkspaceId, targetWorkspaceId }) {
      const content = readContent(database, sourceWorkspaceId)
      if (!isEmpty(content)) writeContent(database, targetWorkspaceId, content)
      return []
    },
    deleted: 'follows',
  },
})
