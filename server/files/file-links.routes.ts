import type { FileLink } from '#contract/file-links'
import { createUUID } from '#shared/utils/random'
import { getElement } from '../elements/elements'
import { requireFilesField } from '../entries/files/files-of-entries'
import { getVisibleList } from '../entries/visible-list'
import { findUploadRules } from '../forms/public-forms'
import { getId } from '../lists/records'
import { listTarget, requireRight } from '../rights/rights'
import { defineRoutes } from '../routes'
import { addFile } from './records'

export default defineRoutes({
  'POST lists/:listAllId/elements/:elementAllId/fileLinks'(call) {
    const { database, caller, path, body } = call
    const listId = getId(database, 'lists', path.listAllId)
    requireRight(call, listTarget(listId), 'createListFiles')
    requireFilesField(getVisibleList(call, listId), getElement(database, listId, path.elementAllId).uuid)
    // Forms ask for files, never for links.
    findUploadRules(call, listId)
    return call.write(({ now }) => ({
      result: (body.files as FileLink[]).map(({ fileUrl, fileName, size = null, mimetype = null, provider }) =>
        addFile(
          database,
          { uuid: createUUID(), listId, fileUrl, fileName, size, mimetype, provider },
          caller.user?.id,
          now,
        ),
      ),
    }))
  },
})
