import { type Scope, text } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { filePath } from '#contract/file-path'
import type { StoredFile } from '#contract/files'
import { typeNameOf } from '#shared/entries/rules'

export interface TextUploads {
  file(file: File): Promise<StoredFile>
  /**
   * Once nobody writes any more. What was put into the text and is not in it now was put there by mistake: it is taken out
   * of the entry, too.
   */
  settle(written: string | null | undefined): void
}

/** For a text in the settings of a view or dashboard: whoever reads it can open what it names. */
export const uploadIntoSettings = (scope: Scope): TextUploads => ({
  file: file => scope.service('TavrikFileUploadService').uploadUserFile({ file }),
  // What no text names goes by itself.
  settle() {},
})

/** Files that are put into a text lie in the first field for files of the same entry. */
export function uploadIntoText(scope: Scope, getEntry: () => ListEntry): TextUploads {
  const store = scope.service('TavrikStore')
  const pending = new Set<ReturnType<typeof upload>>()

  async function upload(file: File) {
    const { listId, uuid: entryUUID } = getEntry()
    const elements = await store.elements({ listId }).load()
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
    return { stored: last, at: { listId, uuid: entryUUID }, elementUuid: field.uuid }
  }
  async function takeOut(uploading: ReturnType<typeof upload>, written: string): Promise<void> {
    const { stored, at, elementUuid } = await uploading
    if ([stored.id, stored.shortId].some(id => written.includes(filePath(id)))) return
    const payload = { fileId: stored.id, elementUuid }
    await store.dispatch(store.entry(at).deprecateFile(payload), { addToUndoStack: false })
  }
  return {
    async file(file) {
      const uploading = upload(file)
      pending.add(uploading)
      return (await uploading).stored
    },
    settle(written) {
      // The store tells of what it could not take out, and the upload of its own failure.
      for (const uploading of pending) void takeOut(uploading, written ?? '').catch(() => {})
      pending.clear()
    },
  }
}
