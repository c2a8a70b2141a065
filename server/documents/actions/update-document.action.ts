import { defineAction } from '../../action'
import { readContent, requireDocument, withUpdate, writeContent } from '../documents'

export default defineAction(
  'UPDATE_DOCUMENT',
  call => {
    const { database, identifiers, payload } = call
    const { workspaceId } = identifiers
    requireDocument(call, workspaceId, 'getWorkspace')
    const { content, added } = withUpdate(readContent(database, workspaceId), payload.update)
    // Devices offer what they have, also those of people who only read.
    if (!added) return { result: null, changes: [] }
    requireDocument(call, workspaceId, 'updateDocuments')
    writeContent(database, workspaceId, content)
    return { result: null, changes: [{ resource: 'DOCUMENT_UPDATE', after: { workspaceId, update: added } }] }
  },
  // The second time it adds nothing, so no keystroke needs to be remembered.
  { onRepeat: 'run' },
)
