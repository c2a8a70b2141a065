import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, FilesSelect, type SelectedFile, Spinner } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { uploadToEntry } from './upload-to-entry'

/** Stores a file with a page or block, and answers with it. */
export const QuillbrookFileUploadDialog = defineDialog<{ listEntry: ListEntry }, StoredFile>(
  'QuillbrookFileUploadDialog',
  { size: 'small', isForm: false },
  ({ listEntry$ }, scope, $dialog) => {
    const isBusy$ = ObservableValue(false)
    $dialog.setCloseHandler(({ reject }) => reject())
    async function upload(files: readonly SelectedFile[]): Promise<void> {
      isBusy$.setValue(true)
      // The upload has said itself why it failed.
      const [stored] = await uploadToEntry(scope, peek(listEntry$), files).catch(() => [])
      isBusy$.setValue(false)
      if (stored) await $dialog.finish(stored)
    }
    return () => (
      <>
        <DialogHeader title={text('FILES.UPLOAD.FILE_UPLOAD')} />
        <DialogContent>
          {isBusy$.getValue() ? <Spinner /> : <FilesSelect onFilesSelected={files => void upload(files)} />}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    QuillbrookFileUploadDialog: typeof QuillbrookFileUploadDialog
  }
}
