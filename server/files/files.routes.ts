import { defineRoutes } from '../routes'
import { type FoundFile, findFile } from './records'
import { findChangeable, findReadable } from './rights'

export default defineRoutes({
  'GET files/:fileAllId/model': call => findReadable(call, call.path.fileAllId),
  'DELETE files/:fileAllId': call => {
    const { id } = findChangeable(call, call.path.fileAllId)
    return call.write(({ now }) => {
      call.database.prepare('UPDATE files SET deprecated_at = ?, updated_at = ? WHERE id = ?').run(now, now, id)
      return { result: (findFile(call.database, id) as FoundFile).file }
    })
  },
})
