import type { StoredFile } from '#contract/files'
import { addFilesToEntry } from '#shared/entries/files'
import { findReadable } from '../../files/rights'
import { defineEntryAction } from '../entry-action'
import { requireFilesField } from '../files/files-of-entries'

export default defineEntryAction(
  'ADD_FILES_TO_LIST_ENTRY',
  (work, { identifiers, payload: { files, elementUuid, behind }, ...call }) => {
    work.sight.getEntry(identifiers.uuid)
    requireFilesField(work.sight, elementUuid)
    work.requireFields(elementUuid)
    addFilesToEntry(work.step, {
      ...identifiers,
      elementUuid,
      behind,
      files: (files as StoredFile[]).map(({ id }) => findReadable(call, id)),
    })
    return work.show(identifiers.uuid)
  },
)
