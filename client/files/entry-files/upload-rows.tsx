/*
 * Draws one waiting upload as a list row and, once it has failed, offers two ways out: another try
 * or giving it up. The setup fetches the services, and the function it returns reads the upload
 * and the online state and builds the row from both.
 */
import { component, peek, text } from '#client/core'
import { Button, iconOf, ListRow } from '#client/ui'
import { canRetry, describeUpload, type QueuedUpload } from './queued-uploads'

/** A file that waits for its upload, as a row among the others. One that failed can be tried again, or given up. */
export const UploadRow = component<{ upload: QueuedUpload }>('tavrikUploadRow', ({ upload$ }, scope) => {
  const files = scope.service('TavrikFileService')
  const { retryAction, dropAction, isOnline$ } = scope.service('TavrikStore')
  // Both handlers look up the uuid when pressed, so they act on the upload that the row holds
  // then.
  const actions = () => (
    <>
      <Button size="s" onPress={() => void retryAction({ uuid: peek(upload$).uuid })}>
        {text('UI.LOADED.TRY_AGAIN')}
      </Button>
      <Button
        kind="quiet"
        size="s"
        icon="x"
        label={text('CONTROLS.FILES.DROP_UPLOAD')}
        onPress={() => void dropAction({ uuid: peek(upload$).uuid })}
      />
    </>
  )
  return () => {
    const upload = upload$.getValue()
    const { file } = upload.payload
    const isOnline = isOnline$.getValue()
    // An upload that merely lacks a connection gives false here while offline: it keeps the icon
    // of its type and gets no buttons.
    const hasFailed = canRetry(upload, isOnline)
    return (
      <ListRow
        class="tavrik-files-rows__upload"
        icon={hasFailed ? 'alert-circle' : iconOf(files.getIconForFile({ mimetype: file.type }))}
        title={file.name}
        subTitle={describeUpload(upload, files, isOnline)}
        actions={hasFailed && actions()}
      />
    )
  }
})
