import { module } from '#client/core'
import { accountStates } from '#contract/accounts'
import type texts from '#localization/en/account.json'
import type storeTexts from '#localization/en/store.json'

/** Screens for everybody; all others ask a stranger to sign in, and go on from there. */
const openStates: readonly string[] = [...Object.keys(accountStates), 'debug']

export default module('tavrik.account', { requires: ['tavgular'] }).run(
  ['TavrikRouter', 'TavrikStore', 'ApplicationEventBus'],
  ({ TavrikRouter, TavrikStore, ApplicationEventBus }) => {
    const isSignedIn = () => Boolean(TavrikStore.accessToken().get())
    const addressOfThis = () => TavrikRouter.stateService.href(TavrikRouter.globals.current, TavrikRouter.globals.params)
    TavrikRouter.transitionService.onBefore({ to: state => Boolean(state?.name && !openStates.includes(state.name)) }, transition => {
      if (isSignedIn()) return true
      const nextState = TavrikRouter.stateService.href(transition.to(), transition.params())
      return TavrikRouter.stateService.target('login', { nextState: nextState === '/' ? undefined : nextState })
    })
    // Signed out here, in another window or by the server: nothing of the person stays on the screen.
    TavrikStore.accessToken().subscribe(token => {
      if (!token && !openStates.includes(TavrikRouter.globals.current.name ?? '')) TavrikRouter.stateService.go('login')
    })
    // What is not sent yet waits here for the same person to sign in again.
    ApplicationEventBus.on('tavrik-session-expired', () => TavrikRouter.stateService.go('login', { nextState: addressOfThis() }))
    // The browser may clear what it has not promised to keep.
    const stop = TavrikStore.onQueueChange(queue => {
      if (!queue.length) return
      stop()
      navigator.storage?.persist?.().catch(() => {})
    })
  },
)

declare module '#client/core' {
  interface Texts extends AccountTexts, StoreTexts {}
  interface ApplicationEvents {
    /** The server asks who this is before it takes another change. */
    'tavrik-session-expired': []
  }
}
type StoreTexts = typeof storeTexts
type AccountTexts = typeof texts
