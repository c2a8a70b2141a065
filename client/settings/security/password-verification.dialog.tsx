import { makeAttempts, Problem } from '#client/account'
import { ObservableValue, peek, text } from '#client/core'
import { DialogForm, DialogHeader, defineDialog, Field, makeForm, PasswordInput } from '#client/ui'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'

/** Asks for the own password before a change that only its owner may make, and answers with it. */
export const PasswordVerificationDialog = defineDialog<object, string>(
  'PasswordVerificationDialog',
  { size: 'small' },
  (_, scope, $dialog) => {
    const http = scope.service('HttpService')
    const password$ = ObservableValue('')
    const form = makeForm(scope)
    const { attempt, failure$, sayProblem } = makeAttempts({
      PASSWORD_MISMATCH: 'ERRORS.PASSWORD_MISMATCH.DESCRIPTION',
    })
    const { clickOutside, stateChange } = reasonsToCloseDialog

    $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
      // A step beside the dialog is no answer.
      if (reasonToClose === clickOutside || reasonToClose === stateChange) return
      if (isCancel) return reject()
      if (!form.check()) return
      const password = peek(password$)
      await attempt(() => http.ask('POST users/me/password/check', { password }))
      if (!peek(failure$)) resolve(password)
    })
    return () => (
      <>
        <DialogHeader title={text('SECURITY.CONFIRM_PASSWORD')} submit={text('BUTTONS.CONTINUE')} />
        <DialogForm of={form}>
          <Field label={text('ACCOUNT.PASSWORD')} error={password$.getValue() ? undefined : text('SECURITY.MISSING')}>
            <PasswordInput value$={password$} autofocus />
          </Field>
          <Problem>{sayProblem()}</Problem>
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    PasswordVerificationDialog: typeof PasswordVerificationDialog
  }
}
