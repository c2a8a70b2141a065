import { isEmpty } from '#shared/documents/content'
import { defineCloning } from '../lists/cloning/cloning'
import { readContent, writeContent } from './documents'

/** The text as it stands. Its versions stay with the original. */
export default defineCloning({
  workspace({ database }, { sourceWorkspaceId, targetWorkspaceId }) {
    const content = readContent(database, sourceWorkspaceId)
    if (!isEmpty(content)) writeContent(database, targetWorkspaceId, content)
    return []
  },
})
