import { neededRights } from '#contract/rights'
import { createUUID } from '#shared/utils/random'
import { defineAction, type ResourceChange } from '../../action'
import { findRight, permits, workspaceTarget } from '../../rights/rights'
import { hasNews, openDocuments, requireDocument } from '../documents'
import { addVersion } from '../versions'

const noteWriter = 'INSERT OR REPLACE INTO documentWriters (workspaceId, userId, written_at) VALUES (?, ?, ?)'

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
    const written = openDocuments(runtime).write(workspaceId, payload.update)
    if (!written) return { result: null, changes: [] }
    database.prepare(noteWriter).run(workspaceId, call.user.id, call.now)
    const { added, hasWordsPutBack, before } = written
    const after = { workspaceId, update: added, hasWordsPutBack }
    const change: ResourceChange = { resource: 'DOCUMENT_UPDATE', after }
    if (!before) return { result: null, changes: [change] }
    const { changes } = addVersion(call, { workspaceId, uuid: createUUID() }, { snapshot: before })
    return { result: null, changes: [change, ...changes] }
  },
  // The second time it adds nothing, so no keystroke needs to be remembered.
  { onRepeat: 'run' },
)
