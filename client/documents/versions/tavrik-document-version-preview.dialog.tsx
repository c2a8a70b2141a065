import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { DocumentVersion } from '#contract/documents'
import type { Workspace } from '#contract/lists'
import { VersionPreview } from './version-preview'

interface VersionPreviewInput {
  version: DocumentVersion
  workspace: Workspace
  title: string
  canEdit: boolean
}

/** One version with all the room of a phone. Submitting it asks for the revert. */
export const TavrikDocumentVersionPreviewDialog = defineDialog<VersionPreviewInput>(
  'TavrikDocumentVersionPreviewDialog',
  { isForm: false, dialogClassNames: ['tavrik-ui-dialog--full-height'] },
  ({ version$, workspace$, title$, canEdit$ }, _, $dialog) => {
    $dialog.onSubmit(resolve => resolve(null))
    return () => (
      <>
        <DialogHeader title={title$.getValue()} submit={canEdit$.getValue() ? text('BUTTONS.REVERT') : undefined} />
        <DialogContent class="tavrik-document__preview">
          <VersionPreview workspace={workspace$.getValue()} snapshot={version$.getValue().snapshot} />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikDocumentVersionPreviewDialog: typeof TavrikDocumentVersionPreviewDialog
  }
}
