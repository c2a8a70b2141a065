import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { archiveFile, findFile } from '../../files/records'
import { findChangeable } from '../../files/rights'
import { requireRight, workspaceTarget } from '../../rights/rights'

/** Whoever brought a file may take it away again. */
export default defineAction('DELETE_WORKSPACE_FILE', ({ identifiers: { id }, payload: { fileId }, ...call }) => {
  requireRight(call, workspaceTarget(id), neededRights.DELETE_WORKSPACE_FILE)
  const found = findFile(call.database, fileId)
  if (found?.file.workspaceId !== id || found.isOrnament) throw new TavrikError('NOT_FOUND')
  if (found.userId !== call.user.id) findChangeable(call, fileId)
  archiveFile(call.database, fileId, call.now)
  return { result: null, changes: [] }
})
