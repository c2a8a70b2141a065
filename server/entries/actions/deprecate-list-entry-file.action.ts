import { removeFileFromEntry } from '#shared/entries/files'
import { defineEntryAction } from '../entry-action'
import { requireFilesField } from '../files/files-of-entries'

export default defineEntryAction(
  'DEPRECATE_LIST_ENTRY_FILE',
  (work, { identifiers, payload: { fileId, elementUuid } }) => {
    work.sight.getEntry(identifiers.uuid)
    requireFilesField(work.sight, elementUuid)
    work.requireFields(elementUuid)
    removeFileFromEntry(work.step, { ...identifiers, elementUuid, fileId })
    return work.show(identifiers.uuid)
  },
)
