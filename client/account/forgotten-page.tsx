import { component, ObservableValue, peek, text } from '#client/core'
import { Form, Notice, SubmitButton, TextField } from '#client/ui'
import { AccountSheet } from './account-sheet'
import { sayError } from './say-error'

/** Whether there is an account of that address is told to nobody. */
export const ForgottenPage = component('tavrikForgottenPage', (_, scope) => {
  const http = scope.service('HttpService')
  const email$ = ObservableValue('')
  const problem$ = ObservableValue<string | undefined>(undefined)
  const isSent$ = ObservableValue(false)

  async function send() {
    problem$.setValue(undefined)
    await http.ask('POST auth/passwordreset/init', { email: peek(email$).trim() }).then(
      () => isSent$.setValue(true),
      error => problem$.setValue(sayError(error)),
    )
  }

  const back = () => (
    <p class="ui-secondary">
      <a class="ui-link" href="/login">
        {text('ACCOUNT.BACK')}
      </a>
    </p>
  )
  return () =>
    isSent$.getValue() ? (
      <AccountSheet title={text('ACCOUNT.SENT.TITLE')}>
        <p class="ui-secondary">{text('ACCOUNT.SENT.TEXT', { email: email$.getValue() })}</p>
        {back()}
      </AccountSheet>
    ) : (
      <AccountSheet title={text('ACCOUNT.NEW_PASSWORD.TITLE')}>
        <p class="ui-secondary">{text('ACCOUNT.NEW_PASSWORD.FORGOTTEN')}</p>
        <Form onSubmit={send}>
          <TextField label={text('ACCOUNT.EMAIL')} type="email" value$={email$} attributes={{ autocomplete: 'email' }} isRequired autofocus />
          {problem$.getValue() && <Notice kind="error">{problem$.getValue()}</Notice>}
          <SubmitButton>{text('ACCOUNT.NEW_PASSWORD.SEND')}</SubmitButton>
        </Form>
        {back()}
      </AccountSheet>
    )
})
