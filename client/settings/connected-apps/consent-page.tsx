import { AccountSheet, CurrentUserStatusHeader, Problem, sayError } from '#client/account'
import { component, ObservableValue, peek, text } from '#client/core'
import { tavrikIsInsideAnIframe } from '#client/shell'
import { Button, Loaded, load } from '#client/ui'
import { isRedirectAddress, type OAuthRequestData } from '#contract/oauth'
import { TavrikError } from '#shared/errors/errors'

/** Back to the application, with why it got nothing. */
function refusalAddress({ redirectUri, state }: OAuthRequestData, error: 'access_denied' | 'server_error'): string {
  const address = new URL(redirectUri)
  address.searchParams.set('error', error)
  if (state) address.searchParams.set('state', state)
  return address.href
}
function leaveFor(address: string): void {
  if (!isRedirectAddress(address)) throw new TavrikError('BAD_REQUEST')
  location.assign(address)
}

/** Asks whether an outside application may act for the person. */
export const ConsentPage = component<{ requestKey: string }>('tavrikConsentPage', ({ requestKey$ }, scope) => {
  const store = scope.service('TavrikStore')
  const authentication = scope.service('AuthenticationService')
  const requestKey = peek(requestKey$)
  /** Set once the page is on its way out. */
  const inProgress$ = ObservableValue(false)

  const authorize = (data: OAuthRequestData) =>
    store.authorizeOAuthRequest({ requestKey }).then(
      ({ redirectUri }) => leaveFor(redirectUri),
      () => leaveFor(refusalAddress(data, 'server_error')),
    )
  const request = load(scope, async () => {
    // A page around this one could lead the pointer to the button.
    if (tavrikIsInsideAnIframe || !requestKey) throw new TavrikError('BAD_REQUEST')
    const data = await store.getOAuthAuthorizationRequestData({ requestKey })
    const asksNobody = data.prompt === 'none'
    if (data.client.isFirstParty || (asksNobody && data.hasExistingToken)) {
      inProgress$.setValue(true)
      await authorize(data)
    } else if (asksNobody) leaveFor(refusalAddress(data, 'access_denied'))
    return data
  })
  const accept = (data: OAuthRequestData) => {
    inProgress$.setValue(true)
    void authorize(data)
  }
  async function decline(data: OAuthRequestData): Promise<void> {
    inProgress$.setValue(true)
    try {
      if (data.hasExistingToken) await store.disconnectOAuthClientAccess({ clientId: data.client.id })
      leaveFor(refusalAddress(data, 'access_denied'))
    } catch (error) {
      inProgress$.setValue(false)
      scope.service('ToastService').create({ type: 'error', title: sayError(error), showOkayButton: true })
    }
  }
  const drawQuestion = (data: OAuthRequestData) => {
    const { client, hasExistingToken } = data
    const isBusy = inProgress$.getValue()
    const pages = [
      [text('ABOUT.PRIVACY_POLICY'), client.privacyPolicyUrl],
      [text('ABOUT.TERMS_OF_SERVICE'), client.termsOfServiceUrl],
      [text('OAUTH.AUTHORIZE.ABOUT_APP'), client.url],
    ] as const
    return (
      <>
        <CurrentUserStatusHeader />
        <p>{text('OAUTH.AUTHORIZE.FULL_ACCESS', { clientName: client.name })}</p>
        <p class="ui-secondary">{text('OAUTH.AUTHORIZE.GOES_TO', { address: new URL(data.redirectUri).host })}</p>
        {pages.map(
          ([title, href]) =>
            href && (
              <p key={title}>
                <a class="ui-link" href={href} target="_blank" rel="noreferrer">
                  {title}
                </a>
              </p>
            ),
        )}
        <Button kind="primary" size="l" isWide isBusy={isBusy} onPress={() => accept(data)}>
          {text(hasExistingToken ? 'BUTTONS.CONTINUE' : 'OAUTH.AUTHORIZE.ACTION_AUTHORIZE')}
        </Button>
        <Button size="l" isWide disabled={isBusy} onPress={() => void decline(data)}>
          {text(hasExistingToken ? 'OAUTH.AUTHORIZE.ACTION_REVOKE' : 'OAUTH.AUTHORIZE.ACTION_DENY')}
        </Button>
        <Button kind="quiet" onPress={() => void authentication.signOut({ staysHere: true })}>
          {text('OAUTH.AUTHORIZE.SOMEBODY_ELSE')}
        </Button>
      </>
    )
  }
  return () => {
    const state = request.state$.getValue()
    const client = state.at === 'loaded' ? state.value.client : undefined
    return (
      <AccountSheet
        title={
          client ? text('OAUTH.AUTHORIZE.DIALOG_TITLE', { clientName: client.name }) : text('OAUTH.AUTHORIZE.TITLE')
        }
      >
        {state.at === 'failed' ? (
          <Problem>{sayError(state.error)}</Problem>
        ) : (
          <Loaded of={request}>{drawQuestion}</Loaded>
        )}
      </AccountSheet>
    )
  }
})
