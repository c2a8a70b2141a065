import { component, ObservableValue, peek, text } from '#client/core'
import { describeError, nameError, tavrikIsInsideDesktopShell } from '#client/shell'
import { Field, Form, PasswordInput, SubmitButton, TextField } from '#client/ui'
import { errorKeyOf, TavrikError } from '#shared/errors/errors'
import { AccountSheet, Problem, Way } from './account-sheet'
import { ThirdPartyAuthenticationButtons } from './provider-buttons'
import { makeAttempts } from './say-error'

interface LoginPageProps {
  /** `errorCode`: a sign-in elsewhere has failed. */
  given: { nextState?: string | null; email?: string | null; errorCode?: string | null }
}

const lastNameKey = 'tavrikLastSuccessfulLoginEmailOrUsername'

/** Signs in; who has a second factor is asked for its code in a second step. */
export const LoginPage = component<LoginPageProps>('tavrikLoginPage', ({ given$ }, scope) => {
  const [{ login }, appConfig, storage] = [
    scope.service('AuthenticationService'),
    scope.service('appConfig'),
    scope.service('LocalStorageService'),
  ]
  const { nextState, email, errorCode } = peek(given$)
  // Browsers remember names themselves.
  const remembersName = tavrikIsInsideDesktopShell || scope.service('globals').isMobileApp
  const name$ = ObservableValue(email ?? (remembersName ? storage.getItem(lastNameKey) : null) ?? '')
  const [password$, code$] = [ObservableValue(''), ObservableValue('')]
  const knowsName = peek(name$) !== ''
  const asksForCode$ = ObservableValue(false)
  const { attempt, failure$, sayProblem } = makeAttempts({ FORBIDDEN: 'ACCOUNT.ERRORS.NOT_CONFIRMED' })
  const failedElsewhere$ = ObservableValue(errorCode ? new TavrikError(errorKeyOf(errorCode)) : undefined)

  const signIn = () =>
    attempt(async () => {
      const name = peek(name$).trim()
      failedElsewhere$.setValue(undefined)
      try {
        await login(name, peek(password$), peek(code$).replace(/\s/g, ''), nextState)
        // Not before: what failed may be a password in the wrong field.
        if (remembersName) storage.setItem(lastNameKey, name)
      } catch (error) {
        if (TavrikError.from(error).key !== 'TWO_FA_NO_TOKEN') throw error
        asksForCode$.setValue(true)
      }
    })

  const backToPassword = () => {
    asksForCode$.setValue(false)
    code$.setValue('')
    failure$.setValue(undefined)
  }
  const askForCode = () => (
    <AccountSheet title={text('ACCOUNT.CODE.TITLE')} lead={text('ACCOUNT.CODE.TEXT')}>
      <Form key="code" onSubmit={signIn}>
        <div class="tavrik-account__code">
          <TextField
            label={text('ACCOUNT.CODE.CODE')}
            value$={code$}
            attributes={{ autocomplete: 'one-time-code', spellcheck: false }}
            isRequired
            autofocus
          />
        </div>
        <Problem>{sayProblem()}</Problem>
        <SubmitButton>{text('BUTTONS.CONTINUE')}</SubmitButton>
      </Form>
      <p>
        <button type="button" class="ui-link" onClick={backToPassword}>
          {text('ACCOUNT.BACK')}
        </button>
      </p>
    </AccountSheet>
  )

  return () => {
    if (asksForCode$.getValue()) return askForCode()
    const typed = name$.getValue().trim()
    const params = { nextState, email: typed.includes('@') ? typed : undefined }
    const failed = failedElsewhere$.getValue()
    return (
      <AccountSheet title={text('ACCOUNT.LOGIN.TITLE')}>
        <Problem>{failed && sayWhatFailedElsewhere(failed)}</Problem>
        <Form key="login" onSubmit={signIn}>
          <TextField
            label={text('ACCOUNT.LOGIN.NAME')}
            value$={name$}
            attributes={{ autocomplete: 'username', autocapitalize: 'none', spellcheck: false }}
            isRequired
            autofocus={!knowsName}
          />
          <div class="tavrik-account__password">
            <Field label={text('ACCOUNT.PASSWORD')} isRequired>
              <PasswordInput value$={password$} autofocus={knowsName} />
            </Field>
            <Way to={{ name: 'passwordresetInit', params: { email: params.email } }}>
              {text('ACCOUNT.LOGIN.FORGOTTEN')}
            </Way>
          </div>
          <Problem>{sayProblem()}</Problem>
          <SubmitButton>{text('ACCOUNT.LOGIN.TITLE')}</SubmitButton>
        </Form>
        <ThirdPartyAuthenticationButtons nextState={nextState} isLogin />
        {appConfig.get('LoginDialog.showRegisterButton') && (
          <p class="ui-secondary">
            {text('ACCOUNT.LOGIN.NEW_HERE')}{' '}
            <Way to={{ name: 'register', params }}>{text('ACCOUNT.REGISTER.TITLE')}</Way>
          </p>
        )}
      </AccountSheet>
    )
  }
})

/** The words of the errors are written for whoever runs a sign-in provider; a used link is met by everybody. */
const sayWhatFailedElsewhere = (error: TavrikError) =>
  error.key === 'HASH_INVALID' ? text('ACCOUNT.LOGIN.LINK_USED') : `${nameError(error)}: ${describeError(error)}`
