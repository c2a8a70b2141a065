import { component, ObservableValue, peek, text } from '#client/core'
import { Form, SubmitButton, TextField } from '#client/ui'
import { AccountSheet, Problem, Way } from './account-sheet'
import { makeAttempts } from './say-error'

interface SingleSignOnPageProps {
  given: { nextState?: string | null; email?: string | null }
  /** Whoever came here because there is no password for them has typed their name. */
  isRequired?: boolean
  onBack?: () => void
}

/** Leads people to where their organization signs them in. */
export const SingleSignOnPage = component<SingleSignOnPageProps>(
  'tavrikSingleSignOnPage',
  ({ given$, isRequired$, onBack }, scope) => {
    const { findSignOnUrls, signOn } = scope.service('ThirdPartyAuthenticationService')
    const { nextState, email } = peek(given$)
    const name$ = ObservableValue(email ?? '')
    const { attempt, sayProblem } = makeAttempts({
      API_VALIDATION_FAILED: 'SSO.ENTER_VALID_EMAIL_OR_USERNAME',
      MISSING_PARAMETERS: 'LOGIN.ERROR_MESSAGES.EMAIL_OR_USERNAME_REQUIRED',
      NOT_FOUND: 'SSO.USER_CANNOT_USE_SSO',
      FORBIDDEN: 'SSO.USER_CANNOT_USE_SSO',
    })
    const start = () =>
      attempt(async () => {
        const [url] = await findSignOnUrls(peek(name$).trim())
        if (url) await signOn(url, { nextState })
      })

    return () => {
      const isRequired = isRequired$.getValue()
      const typed = name$.getValue().trim()
      return (
        <AccountSheet
          title={text(isRequired ? 'SSO.LOGIN_WITH_SSO' : 'SSO.SINGLE_SIGN_ON')}
          lead={isRequired ? text('SSO.USER_NEEDS_TO_USE_SSO') : undefined}
        >
          <Form onSubmit={start}>
            {!isRequired && (
              <TextField
                label={text('ACCOUNT.LOGIN.NAME')}
                value$={name$}
                attributes={{ autocomplete: 'username', autocapitalize: 'none', spellcheck: false }}
                isRequired
                autofocus
              />
            )}
            <Problem>{sayProblem()}</Problem>
            <SubmitButton>{text('BUTTONS.CONTINUE')}</SubmitButton>
          </Form>
          <p>
            {isRequired ? (
              <button type="button" class="ui-link" onClick={onBack}>
                {text('ACCOUNT.BACK')}
              </button>
            ) : (
              <Way to={{ name: 'login', params: { nextState, email: typed.includes('@') ? typed : undefined } }}>
                {text('ACCOUNT.BACK')}
              </Way>
            )}
          </p>
        </AccountSheet>
      )
    }
  },
)
