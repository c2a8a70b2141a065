/** Decides where the page has a sidebar or a footer, and fetches each only then: signing in needs neither. */
import './places-in-page.css'
import type { FunctionComponent } from 'preact'
import { afterPaint, component, type Observable, ObservableValue, type Scope, text } from '#client/core'
import { tavrikIsInsideAnIframe } from '#client/shell'
import { classes } from '#client/ui'

/** They have no bar, but people come and go by the sidebar. */
const withSidebarAlone = /^(userDashboard|error|admin|templates)(\.|$)/

export const SidebarPlace = component('tavrikNavigationSidebarPlace', (_, scope) => {
  const { showNavigationBarContainer$ } = scope.service('NavigationBarParameterService')
  const { isDocked$ } = scope.service('NavigationDialogService')
  const isVisible$ = whileSignedIn(
    scope,
    state => state !== 'debug' && (showNavigationBarContainer$.getValue() || withSidebarAlone.test(state)),
  )
  const Sidebar$ = fetchOnceSignedIn(scope, () => import('./sidebar/sidebar').then(file => file.NavigationSidebar))
  // It takes as long to draw as the first screen, and follows that by a picture.
  const isItsTurn$ = ObservableValue(false)
  scope.own(ObservableValue.when(isVisible$, () => afterPaint(scope, () => isItsTurn$.setValue(true))))
  // The place is kept at once, so that the screen beside it doesn't jump.
  return () => {
    const Sidebar = isItsTurn$.getValue() && Sidebar$.getValue()
    return (
      isVisible$.getValue() && (
        <nav
          class={classes(
            'tavrik-navigation-sidebar ui-sidebar',
            !isDocked$.getValue() && 'tavrik-navigation-sidebar--narrow',
          )}
          aria-label={text('NAVIGATION.TITLE')}
        >
          {Sidebar && <Sidebar />}
        </nav>
      )
    )
  }
})

export const FooterPlace = component('tavrikFooterPlace', (_, scope) => {
  const isVisible$ = whileSignedIn(scope, state => state === 'index')
  const Footer$ = fetchOnceSignedIn(scope, () => import('./sidebar/footer').then(file => file.Footer))
  return () => {
    const Footer = Footer$.getValue()
    return (
      isVisible$.getValue() && (
        <nav class="tavrik-footer" aria-label={text('NAVIGATION.TITLE')}>
          {Footer && <Footer />}
        </nav>
      )
    )
  }
})

function whileSignedIn(scope: Scope, suits: (state: string) => boolean): Observable<boolean> {
  const [{ isRegistered, isAuthenticated }, { state$ }] = [
    scope.service('AuthenticationService'),
    scope.service('TavrikUrlService'),
  ]
  return scope.ComputedObservableValue(
    () => !tavrikIsInsideAnIframe && isAuthenticated() && isRegistered() && suits(state$.getValue().name),
  )
}

/** Beside the first screen, not after it. */
function fetchOnceSignedIn(
  scope: Scope,
  open: () => Promise<FunctionComponent>,
): Observable<FunctionComponent | undefined> {
  const isWanted$ = whileSignedIn(scope, () => true)
  return scope.setupObservableValue(fetched$ =>
    isWanted$.stream(isWanted => void (isWanted && open().then(found => fetched$.setValue(found)))),
  )
}
