import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { takeFromPlace } from '../../files/holds'
import { readFilesOf } from '../../files/records'
import { findChangeable } from '../../files/rights'
import { requireRight, workspaceTarget } from '../../rights/rights'

/** Whoever brought a file may take it away again. */
export default defineAction('DELETE_WORKSPACE_FILE', ({ identifiers: { id }, payload: { fileId }, ...call }) => {
  requireRight(call, workspaceTarget(id), neededRights.DELETE_WORKSPACE_FILE)
  const { file, userId } = readFilesOf(call.database, 'workspaceId', id).find(each => each.file.id === fileId) ?? {}
  if (!file) throw new TavrikError('NOT_FOUND')
  if (userId !== call.user.id && !findChangeable(call, fileId).workspaceIds.includes(id))
    throw new TavrikError('FORBIDDEN')
  takeFromPlace(call, fileId, 'workspaceId', id)
  return { result: null, changes: [] }
})
