import type { AllId } from '#contract/define'
import type { StoredFile } from '#contract/files'
import { TavrikError } from '#shared/errors/errors'
import { listOf, workspaceOf } from '../lists/changing'
import { defineRoutes } from '../routes'
import { findExportedFiles, findFiles } from './gallery'
import type { FileReadContext } from './owner'
import { findReadable } from './rights'

function getFileOf(from: FileReadContext, fileAllId: AllId, owner: 'listId' | 'workspaceId', id: number): StoredFile {
  const file = findReadable(from, fileAllId)
  if (file[owner] !== id) throw new TavrikError('NOT_FOUND')
  return file
}

export default defineRoutes({
  'GET lists/:listAllId/files/:fileAllId/model': call =>
    getFileOf(call, call.path.fileAllId, 'listId', listOf(call).id),
  'GET workspaces/:workspaceAllId/files/:fileAllId/model': call =>
    getFileOf(call, call.path.fileAllId, 'workspaceId', workspaceOf(call).id),
  'DELETE workspaces/:workspaceAllId/files/:fileAllId'(call) {
    const { fileAllId } = call.path
    return call.act('DELETE_WORKSPACE_FILE', workspaceOf(call), {
      fileId: typeof fileAllId === 'number' ? fileAllId : findReadable(call, fileAllId).id,
    })
  },
  'POST users/me/files': call => findFiles(call, call.body),
  'POST lists/:listAllId/export-files': call => findExportedFiles(call, listOf(call).id, call.body),
})
