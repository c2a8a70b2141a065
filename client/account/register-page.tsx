import { component, getLanguage, ObservableValue, peek, text } from '#client/core'
import { Field, Form, Notice, PasswordInput, SubmitButton, TextField } from '#client/ui'
import { AccountSheet } from './account-sheet'
import { sayError } from './say-error'

interface RegisterPageProps {
  /** An invitation's link brings the address with it. */
  given: { nextState?: string; email?: string; verify?: string; hash?: string; timestamp?: string }
}

export const RegisterPage = component<RegisterPageProps>('tavrikRegisterPage', ({ given$ }, scope) => {
  const authentication = scope.service('AuthenticationService')
  const { nextState, email: givenEmail, verify, hash, timestamp } = peek(given$) ?? {}
  const [fullname$, email$, password$] = [ObservableValue(''), ObservableValue(givenEmail ?? ''), ObservableValue('')]
  const problem$ = ObservableValue<string | undefined>(undefined)
  const isSent$ = ObservableValue(false)

  async function register() {
    problem$.setValue(undefined)
    const [email, password] = [peek(email$).trim(), peek(password$)]
    try {
      const { emails } = await authentication.register({
        fullname: peek(fullname$).trim(),
        email,
        password,
        language: getLanguage(),
        timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
        ...(verify && { verify, hash, timestamp }),
      })
      if (!emails.every(({ isVerified }) => isVerified)) return isSent$.setValue(true)
      await authentication.login(email, password, undefined, nextState)
    } catch (error) {
      problem$.setValue(sayError(error))
    }
  }

  return () => {
    const problem = problem$.getValue()
    if (isSent$.getValue()) {
      return (
        <AccountSheet title={text('ACCOUNT.SENT.TITLE')}>
          <p class="ui-secondary">{text('ACCOUNT.SENT.TEXT', { email: email$.getValue() })}</p>
        </AccountSheet>
      )
    }
    return (
      <AccountSheet title={text('ACCOUNT.REGISTER.TITLE')}>
        <Form onSubmit={register}>
          <TextField label={text('ACCOUNT.REGISTER.FULL_NAME')} value$={fullname$} attributes={{ autocomplete: 'name' }} isRequired autofocus />
          <TextField label={text('ACCOUNT.EMAIL')} type="email" value$={email$} attributes={{ autocomplete: 'email' }} isRequired />
          <Field label={text('ACCOUNT.PASSWORD')} hint={text('ACCOUNT.PASSWORD_HINT')} isRequired>
            <PasswordInput value$={password$} isNew />
          </Field>
          {problem && <Notice kind="error">{problem}</Notice>}
          <SubmitButton>{text('ACCOUNT.REGISTER.CREATE')}</SubmitButton>
        </Form>
        <p class="ui-secondary">
          {text('ACCOUNT.REGISTER.HAVE_ACCOUNT')}{' '}
          <a class="ui-link" href="/login">
            {text('ACCOUNT.LOGIN.TITLE')}
          </a>
        </p>
      </AccountSheet>
    )
  }
})
