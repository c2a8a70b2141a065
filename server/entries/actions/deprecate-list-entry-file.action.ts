import { findFileOf, removeFileFromEntry } from '#shared/entries/files'
import { findReadable } from '../../files/rights'
import { defineEntryAction } from '../entry-action'
import { requireFilesField } from '../files/files-of-entries'

export default defineEntryAction(
  'DEPRECATE_LIST_ENTRY_FILE',
  (work, { identifiers, payload: { fileId, elementUuid }, ...call }) => {
    const entry = work.sight.getEntry(identifiers.uuid)
    requireFilesField(work.sight, elementUuid)
    work.requireFields(elementUuid)
    // Taken out already, it is as it should be.
    if (!findFileOf(entry[`${elementUuid}_filesData`], fileId)) findReadable(call, fileId)
    removeFileFromEntry(work.step, { ...identifiers, elementUuid, fileId })
    return work.show(identifiers.uuid)
  },
)
