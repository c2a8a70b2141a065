import { component, ObservableValue, peek, text } from '#client/core'
import { Field, Form, PasswordInput, SubmitButton } from '#client/ui'
import { AccountSheet, Problem, Way } from './account-sheet'
import { makeAttempts, passwordError } from './say-error'

/** Behind the link in the mail that was sent to somebody without their password. */
export const NewPasswordPage = component<{ given: { userShortId: string; hash: string } }>(
  'tavrikNewPasswordPage',
  ({ given$ }, scope) => {
    const store = scope.service('TavrikStore')
    const password$ = ObservableValue('')
    const repeated$ = ObservableValue('')
    const isSaved$ = ObservableValue(false)
    const { attempt, failure$, sayProblem } = makeAttempts()

    const save = () =>
      attempt(async () => {
        const { userShortId, hash } = peek(given$)
        await store.completePasswordReset({
          userShortId,
          hash,
          newPassword: peek(password$),
          newPasswordConfirmation: peek(repeated$),
        })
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
      const password = password$.getValue()
      const differs = repeated$.getValue() !== password
      const hasLinkEnded = ['HASH_INVALID', 'TIMESTAMP_INVALID'].includes(failure$.getValue()?.key ?? '')
      return (
        <AccountSheet title={text('ACCOUNT.NEW_PASSWORD.TITLE')}>
          <Form onSubmit={save}>
            <Field
              label={text('ACCOUNT.PASSWORD')}
              hint={text('ACCOUNT.PASSWORD_HINT')}
              error={passwordError(password)}
              isRequired
            >
              <PasswordInput value$={password$} isNew autofocus />
            </Field>
            <Field
              label={text('ACCOUNT.NEW_PASSWORD.REPEAT')}
              error={differs ? text('ERROR_MESSAGES.ENTERED_PASSWORDS_DO_NOT_MATCH') : undefined}
            >
              <PasswordInput value$={repeated$} isNew />
            </Field>
            <Problem>{sayProblem()}</Problem>
            <SubmitButton>{text('ACCOUNT.NEW_PASSWORD.SAVE')}</SubmitButton>
          </Form>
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
