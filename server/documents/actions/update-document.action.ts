import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { findRight, permits, workspaceTarget } from '../../rights/rights'
import { hasNews, openDocuments, requireDocument } from '../documents'

export default defineAction(
  'UPDATE_DOCUMENT',
  call => {
    const { runtime, database, identifiers, payload } = call
    const { workspaceId } = identifiers
    requireDocument(call, workspaceId, 'getWorkspace')
    // Devices offer what they have, also those of people who only read.
    if (!permits(findRight(call, workspaceTarget(workspaceId)), neededRights.UPDATE_DOCUMENT)) {
      if (hasNews(database, workspaceId, payload.update)) requireDocument(call, workspaceId, 'updateDocuments')
      return { result: null, changes: [] }
    }
    const added = openDocuments(runtime).write(workspaceId, payload.update)
    if (!added) return { result: null, changes: [] }
    return { result: null, changes: [{ resource: 'DOCUMENT_UPDATE', after: { workspaceId, update: added } }] }
  },
  // The second time it adds nothing, so no keystroke needs to be remembered.
  { onRepeat: 'run' },
)
