/*
 * Serves two requests about a file in a field of a list: one renames it, the other takes it out of
 * a single entry. Both first turn the path into a list id and the uuid of an element. The renaming
 * runs within `write`, while the removal is handed on as an action.
 */
import { getElement } from '../../elements/elements'
import { findReadable } from '../../files/rights'
import { getId } from '../../lists/records'
import { defineRoutes } from '../../routes'
import { renameFile } from './files-of-entries'

export default defineRoutes({
  'POST lists/:listAllId/elements/:elementAllId/files/:fileAllId'({ write, path, body, ...from }) {
    const listId = getId(from.database, 'lists', path.listAllId)
    const elementUuid = getElement(from.database, listId, path.elementAllId).uuid
    return write(
      ({ now }) => {
        // List, element and file of the path come after the body, so they win over fields of the
        // same name in it.
        const renaming = { ...body, listId, elementUuid, fileId: path.fileAllId }
        const { file, changes, replaced } = renameFile({ ...from, now }, renaming)
        return { result: { ...file, ...replaced }, changes }
      },
      { onRepeat: () => findReadable(from, path.fileAllId) },
    )
  },
  async 'DELETE lists/:listAllId/listentries/:entryAllId/elements/:elementAllId/files/:fileAllId'({
    act,
    path,
    ...from
  }) {
    const listId = getId(from.database, 'lists', path.listAllId)
    const elementUuid = getElement(from.database, listId, path.elementAllId).uuid
    const identifiers = { listId, uuid: String(path.entryAllId) }
    await act('DEPRECATE_LIST_ENTRY_FILE', identifiers, { fileId: path.fileAllId, elementUuid })
  },
})
