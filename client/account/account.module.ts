import { module } from '#client/core'
import { accountStates } from '#contract/accounts'
import { entranceStates } from '#contract/states'

/** Screens for everybody; all others ask a stranger to sign in, and go on from there. */
const openStates: readonly string[] = [...Object.keys(accountStates), ...Object.keys(entranceStates), 'debug']

export default module('tavrik.account', { requires: ['tavgular'] }).run(['TavrikRouter', 'TavrikStore'], ({ TavrikRouter, TavrikStore }) => {
  const isSignedIn = () => Boolean(TavrikStore.accessToken().get())
  TavrikRouter.transitionService.onBefore({ to: state => Boolean(state?.name && !openStates.includes(state.name)) }, transition => {
    if (isSignedIn()) return true
    const nextState = TavrikRouter.stateService.href(transition.to(), transition.params())
    return TavrikRouter.stateService.target('login', { nextState: nextState === '/' ? undefined : nextState })
  })
})
