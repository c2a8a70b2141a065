import { text } from '#client/core'
import { Button, classes, DialogHeader, defineDialog } from '#client/ui'
import { CloseButton } from './close-button'
import { FileContent } from './file-content'
import { NotShown } from './page'

interface BlobPreviewInput {
  blob: Blob
  blobName: string
}

const isHarmless = (type: string): boolean => /^(image\/(?!svg)|audio\/|video\/|application\/pdf$)/.test(type)

/** Looks at a file that lies in this page only, such as one out of an archive. */
export const TavrikUiBlobPreviewDialog = defineDialog<BlobPreviewInput>(
  'TavrikUiBlobPreviewDialog',
  {
    isForm: false,
    windowClassNames: ['tavrik-ui-dialog-window--full-screen'],
    dialogClassNames: ['tavrik-file-preview-dialog'],
  },
  ({ blob$, blobName$ }, scope, $dialog) => {
    const files = scope.service('TavrikFileService')
    /** Of this page's origin: what could run there is opened as the text that it is, or not at all. */
    function openInNewTab(): void {
      const blob = blob$.getValue()
      const shown = isHarmless(blob.type) ? blob : new Blob([blob], { type: 'text/plain;charset=utf-8' })
      const address = URL.createObjectURL(shown)
      open(address, '_blank', 'noopener')
      setTimeout(() => URL.revokeObjectURL(address), 60_000)
    }
    return () => {
      const blob = blob$.getValue()
      const fileName = blobName$.getValue()
      const file = { fileName, mimetype: blob.type }
      const mode = files.getPreviewMode(file)
      const canOpen =
        isHarmless(blob.type) || mode === 'text' || mode === 'code' || mode === 'markdown' || mode === 'csv'
      return (
        <>
          <DialogHeader
            title={fileName}
            cancel={<CloseButton $dialog={$dialog} />}
            submit={
              <>
                <Button
                  kind="quiet"
                  icon="download"
                  label={text('FILES.PREVIEW.DOWNLOAD')}
                  onPress={() => void files.downloadBlob({ blob, filename: fileName })}
                />
                {canOpen && (
                  <Button
                    kind="quiet"
                    icon="external-link"
                    label={text('FILES.PREVIEW.OPEN_IN_NEW_TAB')}
                    onPress={openInNewTab}
                  />
                )}
              </>
            }
          />
          <main
            class={classes(
              'tavrik-file-preview-dialog__content',
              files.canBeShownAsImage(file) && 'tavrik-file-preview-dialog--dark',
            )}
          >
            {mode ? <FileContent blob={blob} file={file} /> : <NotShown />}
          </main>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikUiBlobPreviewDialog: typeof TavrikUiBlobPreviewDialog
  }
}
