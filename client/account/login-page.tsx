import { component, ObservableValue, peek, text } from '#client/core'
import { loadWordingsOf, tavrikIsInsideDesktopShell } from '#client/shell'
import { Field, Form, PasswordInput, SubmitButton, TextField } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'
import { AccountSheet, Problem, Way } from './account-sheet'
import { ThirdPartyAuthenticationButtons } from './provider-buttons'
import { makeAttempts, registeredHereKey } from './say-error'

interface LoginPageProps {
  /** `errorCode`: a sign-in elsewhere has failed. `isRefused`: a stranger has followed a link to `nextState`. */
  given: { nextState?: string | null; email?: string | null; errorCode?: string | null; isRefused?: boolean }
}

/** Lists and folders, with what lies in them: links to those reach people who need no account while they are public. */
const sharedThing = /^\/[cw]\//

const lastNameKey = 'tavrikLastSuccessfulLoginEmailOrUsername'

/** Signs in; who has a second factor is asked for its code in a second step. */
export const LoginPage = component<LoginPageProps>('tavrikLoginPage', ({ given$ }, scope) => {
  const [{ login }, appConfig, storage] = [
    scope.service('AuthenticationService'),
    scope.service('appConfig'),
    scope.service('LocalStorageService'),
  ]
  const { nextState, email, errorCode, isRefused } = peek(given$)
  // Browsers remember names themselves.
  const { isMobileApp, signInProviders } = scope.service('globals')
  const remembersName = tavrikIsInsideDesktopShell || isMobileApp
  const name$ = ObservableValue(email ?? (remembersName ? storage.getItem(lastNameKey) : null) ?? '')
  const password$ = ObservableValue('')
  const code$ = ObservableValue('')
  const knowsName = peek(name$) !== ''
  const asksForCode$ = ObservableValue(false)
  const { attempt, failure$, sayProblem } = makeAttempts({ FORBIDDEN: 'ACCOUNT.ERRORS.NOT_CONFIRMED' })
  /** Few people come back from elsewhere, or have no password: what those need comes late. */
  const late$ = ObservableValue<Awaited<ReturnType<typeof loadLateParts>> | undefined>(undefined)
  const hasFailedElsewhere$ = ObservableValue(Boolean(errorCode))
  const needsSignOn$ = ObservableValue(false)
  const addLateParts = async () => late$.setValue(await loadLateParts())
  if (errorCode) void addLateParts()

  const signIn = () =>
    attempt(async () => {
      const name = peek(name$).trim()
      hasFailedElsewhere$.setValue(false)
      try {
        await login(name, peek(password$), peek(code$).replace(/\s/g, ''), nextState)
        scope.service('SessionStorageService').removeItem(registeredHereKey)
        // Not before: what failed may be a password in the wrong field.
        if (remembersName) storage.setItem(lastNameKey, name)
      } catch (error) {
        const { key } = TavrikError.from(error)
        if (key === 'SAML_LOGIN_REQUIRED') {
          await addLateParts()
          needsSignOn$.setValue(true)
        } else if (key === 'TWO_FA_NO_TOKEN') asksForCode$.setValue(true)
        else throw error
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

  /** Nobody else is told anything of an address: only the tab in which it was registered knows of that. */
  function sayRefusal(): string | undefined {
    const registered = scope.service('SessionStorageService').getItem(registeredHereKey)
    const isRegisteredHere = registered?.toLowerCase() === name$.getValue().trim().toLowerCase()
    return isRegisteredHere && failure$.getValue()?.key === 'PASSWORD_MISMATCH'
      ? text('ACCOUNT.ERRORS.CONFIRMED_ELSEWHERE')
      : sayProblem()
  }

  return () => {
    if (asksForCode$.getValue()) return askForCode()
    const late = late$.getValue()
    if (late && needsSignOn$.getValue())
      return (
        <late.SingleSignOnPage
          given={{ nextState, email: name$.getValue() }}
          isRequired
          onBack={() => needsSignOn$.setValue(false)}
        />
      )
    const typed = name$.getValue().trim()
    const params = { nextState, email: typed.includes('@') ? typed : undefined }
    return (
      <AccountSheet
        title={text('ACCOUNT.LOGIN.TITLE')}
        lead={isRefused && nextState && sharedThing.test(nextState) ? text('ACCOUNT.LOGIN.NOT_PUBLIC') : undefined}
      >
        <Problem>
          {hasFailedElsewhere$.getValue() && errorCode ? late?.sayOutsideFailure(errorCode) : undefined}
        </Problem>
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
          <Problem>{sayRefusal()}</Problem>
          <SubmitButton>{text('ACCOUNT.LOGIN.TITLE')}</SubmitButton>
        </Form>
        <ThirdPartyAuthenticationButtons nextState={nextState} isLogin />
        <p class="ui-secondary tavrik-account__ways">
          {appConfig.get('LoginDialog.showRegisterButton') && (
            <span>
              {text('ACCOUNT.LOGIN.NEW_HERE')}{' '}
              <Way to={{ name: 'register', params }}>{text('ACCOUNT.REGISTER.TITLE')}</Way>
            </span>
          )}
          {signInProviders.includes('saml') && (
            <Way to={{ name: 'ssoLogin', params }}>{text('SSO.SINGLE_SIGN_ON')}</Way>
          )}
        </p>
      </AccountSheet>
    )
  }
})

async function loadLateParts() {
  const [{ SingleSignOnPage }, { sayOutsideFailure }] = await Promise.all([
    import('./single-sign-on-page'),
    import('./outside-failures'),
    loadWordingsOf('account'),
  ])
  return { SingleSignOnPage, sayOutsideFailure }
}
