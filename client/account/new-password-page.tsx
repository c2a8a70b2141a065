import { component, ObservableValue, peek, RouterContext, text } from '#client/core'
import { Field, Form, Notice, PasswordInput, SubmitButton } from '#client/ui'
import { AccountSheet } from './account-sheet'
import { sayError } from './say-error'

/** Behind the link in the mail that was sent to somebody without his password. */
export const NewPasswordPage = component<{ given: { userShortId: string; hash: string } }>('tavrikNewPasswordPage', ({ given$ }, scope) => {
  const router = scope.find(RouterContext)
  const store = scope.service('TavrikStore')
  const password$ = ObservableValue('')
  const problem$ = ObservableValue<string | undefined>(undefined)

  async function save() {
    problem$.setValue(undefined)
    const newPassword = peek(password$)
    const { userShortId, hash } = peek(given$)
    try {
      await store.completePasswordReset({ userShortId, hash, newPassword, newPasswordConfirmation: newPassword })
      router?.stateService.go('login')
    } catch (error) {
      problem$.setValue(sayError(error))
    }
  }

  return () => (
    <AccountSheet title={text('ACCOUNT.NEW_PASSWORD.TITLE')}>
      <Form onSubmit={save}>
        <Field label={text('ACCOUNT.PASSWORD')} hint={text('ACCOUNT.PASSWORD_HINT')} isRequired>
          <PasswordInput value$={password$} isNew autofocus />
        </Field>
        {problem$.getValue() && <Notice kind="error">{problem$.getValue()}</Notice>}
        <SubmitButton>{text('ACCOUNT.NEW_PASSWORD.SAVE')}</SubmitButton>
      </Form>
    </AccountSheet>
  )
})
