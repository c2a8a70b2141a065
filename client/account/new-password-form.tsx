import { ObservableValue, peek, text } from '#client/core'
import { Field, Form, PasswordInput, SubmitButton } from '#client/ui'
import { Problem } from './account-sheet'
import { makeAttempts, passwordError } from './say-error'

/** Asks whoever comes by a link in a mail for a new password, twice. */
export function makeNewPasswordForm(save: (password: string, repeated: string) => Promise<void>) {
  const password$ = ObservableValue('')
  const repeated$ = ObservableValue('')
  const { attempt, failure$, sayProblem } = makeAttempts()

  function renderForm() {
    const password = password$.getValue()
    const differs = repeated$.getValue() !== password
    return (
      <Form onSubmit={() => attempt(() => save(peek(password$), peek(repeated$)))}>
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
    )
  }
  return { failure$, renderForm }
}
