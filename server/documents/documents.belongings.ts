import { mapValues, pickBy } from 'es-toolkit'
import { isEmpty } from '#shared/documents/content'
import { copyContent } from '#shared/documents/copy-content'
import { defineBelongings } from '../belongings/define-belongings'
import { readContent, writeContent } from './documents'

export default defineBelongings({
  tables: ['documentUpdates', 'documentVersions', 'documentWriters'],
  entry: 'none',
  list: 'none',
  folder: {
    /** The text as it stands. Its versions stay with the original. */
    copied(call, { sourceWorkspaceId, targetWorkspaceId: workspaceId, translation }) {
      const content = readContent(call.database, sourceWorkspaceId)
      if (isEmpty(content)) return []
      const copy = copyContent(content, {
        address: address => translation.apply(address),
        badge({ listId, workspaceId }) {
          const ids = {
            listId: translation.find('list', Number(listId)),
            workspaceId: translation.find('workspace', Number(workspaceId)),
          }
          return mapValues(pickBy(ids, Boolean), String)
        },
      })
      writeContent(call.database, workspaceId, copy)
      return []
    },
    deleted: 'follows',
  },
})
