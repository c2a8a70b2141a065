import './form.css'
import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { SuccessPage } from '#shared/forms/pages'
import { SuccessPageView } from './success-page'

interface FormSuccessPageInput {
  successPage: SuccessPage
  /** Fills the form in again. */
  onRestart?: () => void
}

/** What a form says when it was sent, in front of the page. */
export const FormSuccessPageDialog = defineDialog<FormSuccessPageInput>(
  'FormSuccessPageDialog',
  { isForm: false, dialogClassNames: ['tavrik-form-dialog'] },
  ({ successPage$, onRestart }, _, $dialog) => {
    const restart = () => void $dialog.finish(null).then(onRestart)
    return () => (
      <>
        <DialogHeader title={text('SUCCESS_PAGE')} />
        <DialogContent class="tavrik-form-dialog__content">
          <SuccessPageView successPage={successPage$.getValue()} onRestart={restart} />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    FormSuccessPageDialog: typeof FormSuccessPageDialog
  }
}
