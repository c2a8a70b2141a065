import { removeDeletedFile } from '../entries/files/files-of-entries'
import { defineRoutes } from '../routes'
import { archiveFile, type FoundFile, findFile } from './records'
import { findChangeable, findReadable } from './rights'

export default defineRoutes({
  'GET files/:fileAllId/model': call => findReadable(call, call.path.fileAllId),
  'DELETE files/:fileAllId': call => {
    const { database, caller, path, write } = call
    const { id: fileId, listId } = findChangeable(call, path.fileAllId)
    return write(({ now }) => {
      archiveFile(database, fileId, now)
      const taken = listId === null ? undefined : removeDeletedFile({ database, caller, now }, { listId, fileId })
      return { result: (findFile(database, fileId) as FoundFile).file, changes: taken?.changes }
    })
  },
})
