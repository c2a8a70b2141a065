import { component, ObservableValue, peek, text } from '#client/core'
import { AccountSheet, Way } from './account-sheet'
import { makeNewPasswordForm } from './new-password-form'

/** Behind the link in the mail that was sent to somebody without their password. */
export const NewPasswordPage = component<{ given: { userShortId: string; hash: string } }>(
  'tavrikNewPasswordPage',
  ({ given$ }, scope) => {
    const store = scope.service('TavrikStore')
    const isSaved$ = ObservableValue(false)
    const { failure$, renderForm } = makeNewPasswordForm(async (newPassword, newPasswordConfirmation) => {
      const { userShortId, hash } = peek(given$)
      await store.completePasswordReset({ userShortId, hash, newPassword, newPasswordConfirmation })
      isSaved$.setValue(true)
    })

    return () => {
      if (isSaved$.getValue()) {
        return (
          <AccountSheet title={text('ACCOUNT.NEW_PASSWORD.SAVED')} lead={text('ACCOUNT.NEW_PASSWORD.SAVED_TEXT')}>
            <Way to={{ name: 'login' }} isButton>
              {text('ACCOUNT.LOGIN.TITLE')}
            </Way>
          </AccountSheet>
        )
      }
      const hasLinkEnded = ['HASH_INVALID', 'TIMESTAMP_INVALID'].includes(failure$.getValue()?.key ?? '')
      return (
        <AccountSheet title={text('ACCOUNT.NEW_PASSWORD.TITLE')}>
          {renderForm()}
          {hasLinkEnded && (
            <p>
              <Way to={{ name: 'passwordresetInit' }}>{text('ACCOUNT.NEW_PASSWORD.NEW_LINK')}</Way>
            </p>
          )}
        </AccountSheet>
      )
    }
  },
)
