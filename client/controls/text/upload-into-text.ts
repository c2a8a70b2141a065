import { type Scope, text } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { typeNameOf } from '#shared/entries/rules'

/** Files that are put into a text lie in the first field for files of the same entry. */
export const uploadIntoText =
  (scope: Scope, getEntry: () => ListEntry) =>
  async (file: File): Promise<StoredFile> => {
    const { listId, uuid: entryUUID } = getEntry()
    const elements = await scope.service('TavrikStore').elements({ listId }).load()
    const field = elements.find(element => typeNameOf(element) === 'Files')
    if (!field) {
      const message = text('CONTROLS.TEXTFIELD.NO_FILES_FIELD_TEXT')
      scope.service('ToastService').error(text('CONTROLS.TEXTFIELD.NO_FILES_FIELD'), { message })
      throw new Error('The list does not have a files element.')
    }
    const stored = await scope.service('TavrikFileUploadService').uploadFilesForEntry({
      listId,
      entryUUID,
      elementUUID: field.uuid,
      files: [file],
      manualErrorHandling: false,
      returnUploadedFiles: true,
      showToast: true,
    })
    const last = stored.at(-1)
    if (!last) throw new Error('The upload gave no file')
    return last
  }
