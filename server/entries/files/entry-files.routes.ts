import { getElement } from '../../elements/elements'
import { findReadable } from '../../files/rights'
import { getId } from '../../lists/records'
import { defineRoutes } from '../../routes'
import { renameFile } from './files-of-entries'

export default defineRoutes({
  'POST lists/:listAllId/elements/:elementAllId/files/:fileAllId'({ write, path, body, ...from }) {
    const listId = getId(from.database, 'lists', path.listAllId)
    const elementUuid = getElement(from.database, listId, path.elementAllId).uuid
    const { id: fileId } = findReadable(from, path.fileAllId)
    return write(
      ({ now }) => {
        const { changes, replaced } = renameFile({ ...from, now }, { ...body, listId, elementUuid, fileId })
        return { result: { ...findReadable(from, fileId), ...replaced }, changes }
      },
      { onRepeat: () => findReadable(from, fileId) },
    )
  },
  async 'DELETE lists/:listAllId/listentries/:entryAllId/elements/:elementAllId/files/:fileAllId'({
    act,
    path,
    ...from
  }) {
    const listId = getId(from.database, 'lists', path.listAllId)
    const elementUuid = getElement(from.database, listId, path.elementAllId).uuid
    const { id: fileId } = findReadable(from, path.fileAllId)
    await act('DEPRECATE_LIST_ENTRY_FILE', { listId, uuid: String(path.entryAllId) }, { fileId, elementUuid })
  },
})
