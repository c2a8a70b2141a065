import { component, ObservableValue, peek, text } from '#client/core'
import { Field, Form, Notice, PasswordInput, SubmitButton, TextField } from '#client/ui'
import { TavrikError } from '#shared/errors'
import { AccountSheet } from './account-sheet'
import { sayError } from './say-error'

interface LoginPageProps {
  target: { nextState?: string | null; email?: string | null }
}

/** Signs in; who has a second factor is asked for its code in a second step. */
export const LoginPage = component<LoginPageProps>('tavrikLoginPage', ({ target$ }, scope) => {
  const authentication = scope.service('AuthenticationService')
  const [name$, password$, code$] = [ObservableValue(peek(target$)?.email ?? ''), ObservableValue(''), ObservableValue('')]
  const asksForCode$ = ObservableValue(false)
  const problem$ = ObservableValue<string | undefined>(undefined)

  async function signIn() {
    problem$.setValue(undefined)
    const code = peek(code$).trim()
    try {
      await authentication.login(peek(name$), peek(password$), code, peek(target$)?.nextState)
    } catch (error) {
      if (TavrikError.from(error).key === 'TWO_FA_NO_TOKEN') asksForCode$.setValue(true)
      else problem$.setValue(sayError(error))
    }
  }

  const problem = () => {
    const sentence = problem$.getValue()
    return sentence && <Notice kind="error">{sentence}</Notice>
  }
  const askForCode = () => (
    <AccountSheet title={text('ACCOUNT.CODE.TITLE')}>
      <p class="ui-secondary">{text('ACCOUNT.CODE.TEXT')}</p>
      <Form key="code" onSubmit={signIn}>
        <TextField label={text('ACCOUNT.CODE.CODE')} value$={code$} attributes={{ inputMode: 'numeric', autocomplete: 'one-time-code' }} isRequired autofocus />
        {problem()}
        <SubmitButton>{text('ACCOUNT.CODE.CONTINUE')}</SubmitButton>
      </Form>
    </AccountSheet>
  )

  return () =>
    asksForCode$.getValue() ? (
      askForCode()
    ) : (
      <AccountSheet title={text('ACCOUNT.LOGIN.TITLE')}>
        <Form key="login" onSubmit={signIn}>
          <TextField label={text('ACCOUNT.LOGIN.NAME')} value$={name$} attributes={{ autocomplete: 'username' }} isRequired autofocus />
          <Field label={text('ACCOUNT.PASSWORD')} isRequired>
            <PasswordInput value$={password$} />
          </Field>
          {problem()}
          <SubmitButton>{text('ACCOUNT.LOGIN.TITLE')}</SubmitButton>
        </Form>
        <p class="ui-secondary tavrik-account__ways">
          <span>
            {text('ACCOUNT.LOGIN.NEW_HERE')}{' '}
            <a class="ui-link" href="/register">
              {text('ACCOUNT.REGISTER.TITLE')}
            </a>
          </span>
          <a class="ui-link" href="/password-reset">
            {text('ACCOUNT.LOGIN.FORGOTTEN')}
          </a>
        </p>
      </AccountSheet>
    )
})
