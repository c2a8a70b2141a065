import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, TextField } from '#client/ui'
import { Problem } from './account-sheet'
import { makePasswordReset } from './password-reset'
import { emailError } from './say-error'

/** For a user who is signed in, and for whoever meets it outside of the account screens. */
export const InitializePasswordResetDialog = defineDialog<{ email?: string }>(
  'InitializePasswordResetDialog',
  { size: 'small' },
  ({ email$: given$ }, scope, $dialog) => {
    const { email$, isSent$, sayProblem, send } = makePasswordReset(scope, peek(given$))
    $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
      if (isCancel) return reject()
      if (peek(isSent$)) return resolve(null)
      // The dialog stays, and says where to look.
      if (!emailError(peek(email$))) await send()
    })

    return () => {
      const email = email$.getValue().trim()
      if (isSent$.getValue())
        return (
          <>
            <DialogHeader title={text('REGISTER.VERIFICATION_INFO.HEADING')} submit={text('BUTTONS.OK')} />
            <DialogContent>
              <p>{text('PASSWORD_RESET_INIT.SUCCESS.INFO', { email })}</p>
            </DialogContent>
          </>
        )
      return (
        <>
          <DialogHeader title={text('ACCOUNT.NEW_PASSWORD.TITLE')} submit={text('ACCOUNT.NEW_PASSWORD.SEND')} />
          <DialogContent>
            <TextField
              label={text('ACCOUNT.EMAIL')}
              type="email"
              value$={email$}
              error={emailError(email)}
              attributes={{ autocomplete: 'email' }}
              isRequired
              autofocus
            />
            <Problem>{sayProblem()}</Problem>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    InitializePasswordResetDialog: typeof InitializePasswordResetDialog
  }
}
