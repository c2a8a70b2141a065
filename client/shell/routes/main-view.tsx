/** The screen of the present state, and what happens when one can't be entered. */
import './main-view.css'
import { RejectType, type Transition, type UIRouter } from '@uirouter/core'
import { component, type Injector, keepTrying, RouterView, type Scope, type Stop } from '#client/core'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'

export const MainView = component('tavrikMainView', () => () => <RouterView />)

/** The server does not tell a stranger whether a thing is missing or not for them. */
const helpedBySigningIn: readonly ErrorKey[] = ['UNAUTHENTICATED', 'FORBIDDEN', 'NOT_FOUND']
/** Most people who are sent a form have no account, and need none: one that is closed does not ask them for it. */
const isClosedForm = (state: string, { key }: TavrikError): boolean => state === 'form' && key === 'NOT_FOUND'

export function showFailedStates(scope: Scope, router: UIRouter, injector: Injector): void {
  const { stateService, transitionService, globals } = router
  stateService.defaultErrorHandler(() => {})

  function failed(transition: Transition): void {
    const { type, detail } = transition.error()
    const [name = '', params] = [transition.to().name, transition.params()]
    if (type !== RejectType.ERROR) return
    const error = TavrikError.from(detail)
    const address = stateService.href(name, params, { inherit: false })
    const isFirst = !globals.current.name || globals.current.name === 'error'

    const authentication = injector.get('AuthenticationService')
    const isStranger = !authentication.isAuthenticated() && !injector.get('TavrikUrlService').isPublicSubdomain()
    if (isStranger && helpedBySigningIn.includes(error.key) && name !== 'login' && !isClosedForm(name, error)) {
      injector.get('TavrikHistoryService').setLastState(name, params)
      // In the address too: signing in may lead through a mail or another site.
      stateService.go(
        'login',
        // Whose session has just ended is told of that instead.
        { nextState: address.replace(/^#!?/, ''), isRefused: !authentication.currentUser },
        { location: isFirst ? 'replace' : true, inherit: false },
      )
      return
    }
    // The screen with which somebody wants to begin may be archived by now, or not be shared with them any more.
    if (transition.originalTransition().to().name === 'start' && helpedBySigningIn.includes(error.key))
      return void stateService.go('index', {}, { location: 'replace' })

    console.error(`The state ${name} could not be entered`, detail)
    if (name === 'error') return
    const tryAgain = () => {
      if (error.key !== 'UNKNOWN_ERROR')
        return void stateService.go(name, params, { location: isFirst ? 'replace' : true })
      // Browsers remember until the page goes that a script did not come, and ask for it no more.
      history.replaceState(null, '', address)
      location.reload()
    }
    // The address stays, so that loading it anew helps too. A screen that is shown stays: there may be unsaved text in
    // it.
    if (!isFirst) return void injector.get('ErrorDialogService').openErrorDialog({ error, onTryAgain: tryAgain })
    stateService.go('error', { error, tryAgain, address }, { location: false, reload: true })
    // A page that loads itself anew might do so for ever.
    if (error.key !== 'UNKNOWN_ERROR') tryLater(error)
  }
  // Not by the page that names the failure: each attempt makes that one anew, and they are to become rarer.
  const tryLater = keepTrying(injector.get('TavrikStore'), async () => {
    if (globals.current.name === 'error' && !globals.transition) globals.params.tryAgain?.()
  })
  scope.own(transitionService.onError({}, failed) as Stop)
}
