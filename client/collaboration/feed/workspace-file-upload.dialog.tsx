import { ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import { DialogContent, DialogHeader, defineDialog, FileInput } from '#client/ui'
import type { StoredFile } from '#contract/files'
import type { Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'

interface WorkspaceFileUploadInput {
  workspace: Workspace
  imageOnly?: boolean
}

/** Stores files with a workspace, such as the pictures of a document, and answers with the first of them. */
export const WorkspaceFileUploadDialog = defineDialog<WorkspaceFileUploadInput, StoredFile>(
  'WorkspaceFileUploadDialog',
  { size: 'small', isForm: false, title: () => text('FILES.UPLOAD.FILE_UPLOAD') },
  ({ workspace$, imageOnly$ }, scope, $dialog) => {
    const isBusy$ = ObservableValue(false)
    async function upload(files: readonly File[]): Promise<void> {
      if (!files.length || peek(isBusy$)) return
      isBusy$.setValue(true)
      try {
        const workspaceId = peek(workspace$).id
        const [file] = await scope
          .service('TavrikFileUploadService')
          // One that waits for a connection would come when nobody puts it into the document any more.
          .uploadFilesForWorkspace({
            workspaceId,
            files,
            purpose: 'attachment',
            showToast: false,
            manualErrorHandling: true,
          })
        if (file) await $dialog.finish(file)
      } catch (error) {
        console.warn('A file was not stored with its workspace', error)
        scope.service('ToastService').create({
          type: 'error',
          title: text('FILES.UPLOAD.UNKNOWN_UPLOAD_ERROR', { name: files[0]?.name ?? '' }),
          message: describeError(TavrikError.from(error)),
          showOkayButton: true,
        })
      } finally {
        isBusy$.setValue(false)
      }
    }
    return () => (
      <>
        <DialogHeader title={text('FILES.UPLOAD.FILE_UPLOAD')} />
        <DialogContent>
          <FileInput
            kind="primary"
            icon="upload"
            allowMultiple
            accept={imageOnly$.getValue() ? 'image/*' : undefined}
            isBusy={isBusy$.getValue()}
            onChange={files => void upload(files)}
          >
            {text(isBusy$.getValue() ? 'FILES.UPLOAD.UPLOADING_FILE' : 'FILES.UPLOAD.SELECT_FILE')}
          </FileInput>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceFileUploadDialog: typeof WorkspaceFileUploadDialog
  }
}
