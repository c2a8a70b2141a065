import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { takeFromPlace } from '../../files/holds'
import { findFile, findHolds } from '../../files/records'
import { findChangeable } from '../../files/rights'
import { requireRight, workspaceTarget } from '../../rights/rights'

/** Whoever brought a file may take it away again. */
export default defineAction('DELETE_WORKSPACE_FILE', ({ identifiers: { id }, payload: { fileId }, ...call }) => {
  requireRight(call, workspaceTarget(id), neededRights.DELETE_WORKSPACE_FILE)
  const isHere = findHolds(call.database, fileId).some(({ workspaceId }) => workspaceId === id)
  if (!isHere) throw new TavrikError('NOT_FOUND')
  if (
    findFile(call.database, fileId)?.userId !== call.user.id &&
    !findChangeable(call, fileId).workspaceIds.includes(id)
  )
    throw new TavrikError('FORBIDDEN')
  takeFromPlace(call, fileId, 'workspaceId', id)
  return { result: null, changes: [] }
})
