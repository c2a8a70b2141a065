import './form.css'
import { peek, text } from '#client/core'
import { type CloseHandler, DialogContent, type DialogHandle, DialogHeader, defineDialog, Notice } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { findProblem } from '#shared/forms/controls'
import { controlsOf } from '#shared/forms/pages'
import { FormFilling } from './form-filling'
import type { FormRun, FormRunOptions } from './form-run'

/** Escape and Back lead to the page before. A press beside the dialog is no decision about what was typed. */
export const closingForm =
  ($dialog: DialogHandle<ListEntry>, getRun: () => FormRun | undefined): CloseHandler<ListEntry> =>
  ({ reasonToClose, reject }) => {
    const { clickOutside, escKeyPress, backButtonClicked } = $dialog.reasonsToClose
    const run = getRun()
    if (reasonToClose === clickOutside || (run && peek(run.isBusy$))) return
    const isLater = run !== undefined && peek(run.opened$).length > 1
    if (isLater && (reasonToClose === escKeyPress || reasonToClose === backButtonClicked)) run.goBack()
    else reject()
  }

/** Fills in a form in front of the page, and answers with the entry. */
export const FormDialog = defineDialog<{ options: FormRunOptions }, ListEntry>(
  'FormDialog',
  { dialogClassNames: ['tavrik-form-dialog'], swipeToDismiss: false },
  ({ options$ }, _, $dialog) => {
    const options = peek(options$)
    const broken = controlsOf(options.pages).filter(findProblem)
    if (broken.length) console.error('controlDefinitionErrors', options.list, broken)
    let run: FormRun | undefined
    $dialog.setCloseHandler(closingForm($dialog, () => run))
    return () => (
      <>
        <DialogHeader title={broken.length ? text('FORM.INVALID.TITLE') : options.list.name} />
        <DialogContent class="tavrik-form-dialog__content">
          {broken.length ? (
            <Notice kind="warning">{text('FORM.INVALID.TEXT')}</Notice>
          ) : (
            <FormFilling
              options={options}
              onOpened={opened => {
                run = opened
              }}
              onSent={entry => void $dialog.finish(entry)}
            />
          )}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    FormDialog: typeof FormDialog
  }
}
