import { makeAttempts, Problem, passwordError } from '#client/account'
import { ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  Field,
  Form,
  findDialog,
  makeForm,
  PasswordInput,
} from '#client/ui'

/** The other devices have to sign in anew afterwards; this one goes on. */
export const ChangePasswordDialog = defineDialog<object, null>(
  'ChangePasswordDialog',
  { size: 'small' },
  (_, scope, $dialog) => {
    const authentication = scope.service('AuthenticationService')
    const old$ = ObservableValue('')
    const new$ = ObservableValue('')
    const repeated$ = ObservableValue('')
    const form = makeForm(scope)
    const { attempt, failure$, sayProblem } = makeAttempts({
      PASSWORD_MISMATCH: 'ERRORS.PASSWORD_MISMATCH.DESCRIPTION',
    })
    const forgot = findDialog(scope, 'InitializePasswordResetDialog')

    $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
      if (isCancel) return reject()
      if (!form.check()) return
      await attempt(() =>
        authentication.changePassword({
          oldPassword: peek(old$),
          newPassword: peek(new$),
          newPasswordConfirmation: peek(repeated$),
        }),
      )
      if (peek(failure$)) return
      scope.service('ToastService').success(text('PROFILE.SETTINGS.PASSWORD.SUCCESS'))
      resolve(null)
    })
    return () => (
      <>
        <DialogHeader title={text('PASSWORD_CHANGE_DIALOG.HEADING')} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            <Field
              label={text('PASSWORD_CHANGE_DIALOG.OLD_PASSWORD')}
              error={old$.getValue() ? undefined : text('SECURITY.MISSING')}
            >
              <PasswordInput value$={old$} autofocus />
            </Field>
            <Field
              label={text('PASSWORD_CHANGE_DIALOG.NEW_PASSWORD')}
              hint={text('ACCOUNT.PASSWORD_HINT')}
              error={passwordError(new$.getValue())}
            >
              <PasswordInput value$={new$} isNew />
            </Field>
            <Field
              label={text('ACCOUNT.NEW_PASSWORD.REPEAT')}
              error={
                new$.getValue() === repeated$.getValue()
                  ? undefined
                  : text('ERROR_MESSAGES.ENTERED_PASSWORDS_DO_NOT_MATCH')
              }
            >
              <PasswordInput value$={repeated$} isNew />
            </Field>
            <Problem>{sayProblem()}</Problem>
          </Form>
          {forgot && (
            <Button kind="quiet" onPress={() => forgot({}).open()}>
              {text('SECURITY.FORGOT_PASSWORD')}
            </Button>
          )}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ChangePasswordDialog: typeof ChangePasswordDialog
  }
}
