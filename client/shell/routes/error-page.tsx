/**
 * In the place of a screen that could not be opened. Comes with the page itself, since a missing file is one of the
 * reasons.
 */
import { component, findService, peek, type TextKey, text } from '#client/core'
import { Button, Empty, type IconName } from '#client/ui'
import { type ErrorKey, TavrikError, TavrikErrorCodes } from '#shared/errors/errors'
import { describeError, nameError } from '../errors/error-words'

/**
 * Without `tryAgain` the page offers no retry and does not wait for access; without `address` it
 * does not wait either.
 */
export interface Failure {
  error?: unknown
  tryAgain?: () => void
  /** Of the screen that could not be opened. */
  address?: string | null
}

/**
 * Any other error gets `refresh-alert`.
 */
const icons: Partial<Record<ErrorKey, IconName>> = {
  FORBIDDEN: 'lock',
  UNAUTHENTICATED: 'lock',
  NOT_FOUND: 'ghost',
  NOT_AVAILABLE_OFFLINE: 'cloud-off',
  FEATURE_NOT_SUPPORTED_BY_APP: 'tool',
}
/** Where the table of errors has English words only. */
const ownTexts: Partial<Record<ErrorKey, readonly [TextKey, TextKey]>> = {
  UNAUTHENTICATED: ['ERRORS.FORBIDDEN.NAME', 'ROUTES.ERROR.UNAUTHENTICATED'],
  FEATURE_NOT_SUPPORTED_BY_APP: ['ROUTES.ERROR.NOT_SUPPORTED.TITLE', 'ROUTES.ERROR.NOT_SUPPORTED.TEXT'],
  HASH_INVALID: ['ERRORS.UNKNOWN_ERROR.NAME', 'ACCOUNT.ERRORS.LINK_USED'],
}

function wordsFor(error: TavrikError): { title: string; text: string } {
  const own = ownTexts[error.key]
  return own ? { title: text(own[0]), text: text(own[1]) } : { title: nameError(error), text: describeError(error) }
}

export const ErrorPage = component<{ failure: Failure }>('tavrikErrorPage', ({ failure$ }, scope) => {
  const urls = scope.service('TavrikUrlService')
  // Read once while the page is set up, so a later value of `failure$` does not change a page that
  // already stands.
  const { error: given, tryAgain, address } = peek(failure$)
  const error = TavrikError.from(given)
  // A retry is offered only when offline or for a status of 500 and above. An error with status
  // 404 gets no such button, even if `tryAgain` was given.
  const canHelp = tryAgain && (error.key === 'NOT_AVAILABLE_OFFLINE' || TavrikErrorCodes[error.key].statusCode >= 500)
  const isGuest = scope.service('AuthenticationService').isGuest()

  // Whoever finds a link closed asks for access, and waits here for it.
  const cache = isGuest ? undefined : findService(scope, 'WorkspacesAndListsLiveCache')
  if (cache && tryAgain && address && (error.key === 'NOT_FOUND' || error.key === 'FORBIDDEN')) {
    // A short id has to equal a whole part of the address. `/lists/abc?x=1` splits into an empty
    // string, `lists`, `abc` and `x=1`, so `abc` is found but `ab` is not.
    const names = new Set(address.split(/[/?#]/))
    const isNamed = ({ shortId }: { shortId?: string }) => shortId !== undefined && names.has(shortId)
    // True once the cache holds a workspace named in the address, or a list within any workspace
    // that is named there.
    const isKnown$ = scope.DistinctObservableValue(() =>
      cache.allWorkspaces$.getValue().some(place => isNamed(place) || place.lists?.some(isNamed)),
    )
    // Owned by the scope, so that a page that is gone does not try again.
    scope.own(isKnown$.onChange(isKnown => isKnown && tryAgain()))
  }

  function signIn(): void {
    // The address is read when the button is pressed and handed to the login state as `nextState`,
    // on both ways there.
    const params = { nextState: scope.service('TavrikRouter').urlService.url() }
    // Nobody signs in where published content is served.
    if (urls.isPublicSubdomain())
      urls.openInNewTab(urls.convertToNonPublicHref(urls.getAbsolutePathOfState('login', params)))
    else void urls.goToState({ name: 'login', params })
  }

  // One button is primary: the retry where there is one, otherwise the second. That one leads
  // guests to sign in and everybody else to `index`.
  return () => (
    <main class="ui-sheet tavrik-error-page">
      <Empty icon={icons[error.key] ?? 'refresh-alert'} {...wordsFor(error)} role="alert">
        {canHelp && (
          <Button kind="primary" onPress={tryAgain}>
            {text('UI.LOADED.TRY_AGAIN')}
          </Button>
        )}
        <Button
          kind={canHelp ? undefined : 'primary'}
          onPress={isGuest ? signIn : () => void urls.goToState({ name: 'index' })}
        >
          {text(isGuest ? 'ROUTES.SIGN_IN' : 'ROUTES.GO_HOME')}
        </Button>
      </Empty>
    </main>
  )
})

/**
 * Offers no button, since neither a retry nor another screen would change the browser.
 */
export const BrowserNotSupportedPage = component('tavrikBrowserNotSupportedPage', () => () => (
  <main class="ui-sheet tavrik-error-page">
    <Empty icon="browser-off" title={text('ROUTES.BROWSER.TITLE')} text={text('ROUTES.BROWSER.TEXT')} role="alert" />
  </main>
))
