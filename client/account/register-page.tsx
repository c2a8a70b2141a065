import { component, findService, getLanguage, linkTo, ObservableValue, peek, text } from '#client/core'
import { Button, Checkbox, Field, Form, FormErrorMessage, PasswordInput, SubmitButton, TextField } from '#client/ui'
import { fullnameMaximumLength } from '#contract/users'
import { validateFullname } from '#shared/text/names'
import { AccountSheet, Problem, Way } from './account-sheet'
import { ThirdPartyAuthenticationButtons } from './provider-buttons'
import { emailError, makeAttempts, passwordError, registeredHereKey } from './say-error'
import { SignedInAlready } from './signed-in-already'

interface RegisterPageProps {
  /** An invitation's link brings the address with it, and the name that the inviter knows. */
  given: {
    nextState?: string
    fullname?: string
    email?: string
    verify?: string
    hash?: string
    timestamp?: string
    language?: string
  }
}

const prefillKey = 'tavrik.register.email.prefill'

function nameError(name: string): string | undefined {
  if (name.length > fullnameMaximumLength)
    return text('REGISTER.ERROR_MESSAGES.NAME_MAX_LENGTH', { max: fullnameMaximumLength })
  const fault = validateFullname(name)
  return fault ? text(fault) : undefined
}

export const RegisterPage = component<RegisterPageProps>('tavrikRegisterPage', ({ given$ }, scope) => {
  const authentication = scope.service('AuthenticationService')
  const storage = scope.service('SessionStorageService')
  if (authentication.isRegistered()) return () => <SignedInAlready />
  const { getAbsoluteMarketingPath, marketingPageIds, goToState } = scope.service('TavrikUrlService')
  const { nextState, fullname: givenName, email: givenEmail, verify, hash, timestamp, language } = peek(given$)
  const fullname$ = ObservableValue(givenName ?? '')
  const email$ = ObservableValue(storage.getItem(prefillKey) ?? givenEmail ?? '')
  const password$ = ObservableValue('')
  storage.removeItem(prefillKey)
  const acceptedTerms$ = ObservableValue(false)
  const marketingConsent$ = ObservableValue(false)
  const termsError$ = scope.ComputedObservableValue(() =>
    acceptedTerms$.getValue() ? undefined : text('REGISTER.ERROR_MESSAGES.TERMS_REQUIRED'),
  )
  const isSent$ = ObservableValue(false)
  const { attempt, sayProblem } = makeAttempts()

  const register = () =>
    attempt(async () => {
      const password = peek(password$)
      const { emails } = await authentication.register({
        fullname: peek(fullname$).trim(),
        ...(verify ? { verify, hash, timestamp } : { email: peek(email$).trim() }),
        password,
        language: language ?? getLanguage(),
        timezone: authentication.getTimezone(),
        marketingConsent: peek(marketingConsent$),
      })
      findService(scope, 'TavrikUserTrackingService')?.trackRegisterConversion()
      const verified = emails.find(({ isVerified }) => isVerified)
      if (!verified) {
        storage.setItem(registeredHereKey, peek(email$).trim())
        return isSent$.setValue(true)
      }
      // The account is there: registering again would only say that the address or the link is taken.
      await authentication.login(verified.email, password, undefined, nextState).catch(() => {
        findService(scope, 'ToastService')?.success(text('ACCOUNT.REGISTER.CREATED'))
        return goToState({ name: 'login', params: { nextState, email: verified.email } })
      })
    })

  /** Where no site holds terms there are none to accept. */
  function drawConsents() {
    const [terms, privacy] = [marketingPageIds.termsOfService, marketingPageIds.privacyPolicy].map(
      getAbsoluteMarketingPath,
    )
    if (!terms || !privacy) return null
    return (
      <div class="tavrik-account__consents">
        <Checkbox value$={acceptedTerms$}>
          {text('REGISTER.I_ACCEPT')}{' '}
          <a class="ui-link" {...linkTo(terms)}>
            {text('REGISTER.TERMS')}
          </a>{' '}
          {text('REGISTER.AND')}{' '}
          <a class="ui-link" {...linkTo(privacy)}>
            {text('REGISTER.PRIVACY_POLICY')}
          </a>
        </Checkbox>
        <FormErrorMessage message$={termsError$} />
        <Checkbox value$={marketingConsent$}>{text('REGISTER.MARKETING_CONSENT')}</Checkbox>
      </div>
    )
  }

  return () => {
    const email = email$.getValue().trim()
    const toLogin = { name: 'login', params: { nextState, email: email || undefined } }
    if (isSent$.getValue()) {
      return (
        <AccountSheet
          title={text('REGISTER.VERIFICATION_INFO.HEADING')}
          lead={text('REGISTER.VERIFICATION_INFO.TEXT', { email })}
        >
          <p class="ui-secondary">{text('REGISTER.VERIFICATION_INFO.ELSEWHERE')}</p>
          <p>
            <Way to={toLogin}>{text('ACCOUNT.BACK')}</Way>
          </p>
        </AccountSheet>
      )
    }
    return (
      <AccountSheet
        title={text('ACCOUNT.REGISTER.TITLE')}
        lead={verify && text('ACCOUNT.REGISTER.INVITED', { email: email || 'none' })}
      >
        <Form onSubmit={register}>
          <TextField
            label={text('ACCOUNT.REGISTER.FULL_NAME')}
            value$={fullname$}
            error={nameError(fullname$.getValue().trim())}
            attributes={{ autocomplete: 'name' }}
            isRequired
            autofocus={!givenName}
          />
          {!verify && (
            <TextField
              label={text('ACCOUNT.EMAIL')}
              type="email"
              value$={email$}
              error={emailError(email)}
              attributes={{ autocomplete: 'email' }}
              isRequired
            />
          )}
          <Field
            label={text('ACCOUNT.PASSWORD')}
            hint={text('ACCOUNT.PASSWORD_HINT')}
            error={passwordError(password$.getValue())}
            isRequired
          >
            <PasswordInput value$={password$} isNew autofocus={Boolean(givenName)} />
          </Field>
          <Button
            kind="quiet"
            size="s"
            onPress={() => void scope.service('TavrikUiDialogService').show('ChoosePasswordHelpDialog')}
          >
            {text('ACCOUNT.PASSWORD_HELP')}
          </Button>
          {drawConsents()}
          <Problem>{sayProblem()}</Problem>
          <SubmitButton>{text('ACCOUNT.REGISTER.CREATE')}</SubmitButton>
        </Form>
        <ThirdPartyAuthenticationButtons nextState={nextState} />
        <p class="ui-secondary">
          {text('ACCOUNT.REGISTER.HAVE_ACCOUNT')} <Way to={toLogin}>{text('ACCOUNT.LOGIN.TITLE')}</Way>
        </p>
        {verify && <p class="ui-secondary">{text('ACCOUNT.REGISTER.OTHER_ADDRESS')}</p>}
      </AccountSheet>
    )
  }
})
