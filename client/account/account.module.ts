import { module } from '#client/core'
import { accountStates } from '#contract/accounts'
import type texts from '#localization/en/account.json'

/** Screens for everybody; all others ask a stranger to sign in, and go on from there. */
const openStates: readonly string[] = [...Object.keys(accountStates), 'debug']

export default module('tavrik.account').run(['TavrikRouter', 'TavrikStore'], ({ TavrikRouter, TavrikStore }) => {
  const isSignedIn = () => Boolean(TavrikStore.accessToken().get())
  TavrikRouter.transitionService.onBefore({ to: state => Boolean(state?.name && !openStates.includes(state.name)) }, transition => {
    if (isSignedIn()) return true
    const nextState = TavrikRouter.stateService.href(transition.to(), transition.params())
    return TavrikRouter.stateService.target('login', { nextState: nextState === '/' ? undefined : nextState })
  })
  // Signed out here, in another window or by the server: nothing of the person stays on the screen.
  TavrikStore.accessToken().subscribe(token => {
    if (!token && !openStates.includes(TavrikRouter.globals.current.name ?? '')) TavrikRouter.stateService.go('login')
  })
})

declare module '#client/core' {
  interface Texts extends AccountTexts {}
}
type AccountTexts = typeof texts
