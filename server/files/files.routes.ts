import { defineRoutes } from '../routes'
import { archiveFile, type FoundFile, findFile } from './records'
import { findChangeable, findReadable } from './rights'

export default defineRoutes({
  'GET files/:fileAllId/model': call => findReadable(call, call.path.fileAllId),
  'DELETE files/:fileAllId': call => {
    const { id } = findChangeable(call, call.path.fileAllId)
    return call.write(({ now }) => {
      archiveFile(call.database, id, now)
      return { result: (findFile(call.database, id) as FoundFile).file }
    })
  },
})
