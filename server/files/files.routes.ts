/*
 * Answers two requests about one file: reading its record, and taking it out of places that show
 * it. The deletion first settles which places are meant, before it opens the write. Inside that
 * one write it then releases the file place by place and forgets its upload.
 */
import { TavrikError } from '#shared/errors/errors'
import { removeDeletedFile } from '../entries/files/files-of-entries'
import { defineRoutes } from '../routes'
import { forgetUpload, takeFromPlace } from './holds'
import { findChangeable, findReadable } from './rights'

export default defineRoutes({
  'GET files/:fileAllId/model': call => findReadable(call, call.path.fileAllId),
  'DELETE files/:fileAllId': call => {
    const { database, caller, path, query, write } = call
    const { file, ...places } = findChangeable(call, path.fileAllId)
    if (query.listId && !places.listIds.includes(query.listId)) throw new TavrikError('NOT_FOUND')
    // Without a listId in the query the file's own place is meant. Shown in lists 4 and 7 with
    // listId 4, it leaves 4 and stays in 7; with listId 9 nothing matches, and it leaves both.
    const { listId, workspaceId } = query.listId ? { ...query, workspaceId: null } : file
    const [ofList, ofFolder] = [
      places.listIds.filter(id => id === listId),
      places.workspaceIds.filter(id => id === workspaceId),
    ]
    // What was copied to another place stays there: each has its own say.
    const { listIds, workspaceIds } =
      ofList.length || ofFolder.length ? { listIds: ofList, workspaceIds: ofFolder } : places
    return write(({ now }) => {
      const writing = { database, caller, now }
      const changes = listIds.flatMap(id => {
        const taken = removeDeletedFile(writing, { listId: id, fileId: file.id })
        takeFromPlace(writing, file.id, 'listId', id)
        return taken.changes
      })
      for (const id of workspaceIds) takeFromPlace(writing, file.id, 'workspaceId', id)
      forgetUpload(database, file.id)
      return { result: { ...file, deprecated_at: now }, changes }
    })
  },
})
