import { TavrikError } from '#shared/errors/errors'
import { removeDeletedFile } from '../entries/files/files-of-entries'
import { defineRoutes } from '../routes'
import { takeFromPlace } from './holds'
import { findChangeable, findReadable } from './rights'

export default defineRoutes({
  'GET files/:fileAllId/model': call => findReadable(call, call.path.fileAllId),
  'DELETE files/:fileAllId': call => {
    const { database, caller, path, query, write } = call
    const { file, ...places } = findChangeable(call, path.fileAllId)
    const isMeant = (listId: number) => listId === (query.listId ?? file.listId)
    // What was copied to another list stays there: each place has its own say.
    const listIds = places.listIds.some(isMeant) ? places.listIds.filter(isMeant) : places.listIds
    if (query.listId && !listIds.includes(query.listId)) throw new TavrikError('NOT_FOUND')
    return write(({ now }) => {
      const writing = { database, caller, now }
      const changes = listIds.flatMap(listId => {
        const taken = removeDeletedFile(writing, { listId, fileId: file.id })
        takeFromPlace(writing, file.id, 'listId', listId)
        return taken.changes
      })
      return { result: { ...file, deprecated_at: now }, changes }
    })
  },
})
