/** The loading screen stands in the page itself. It goes when the first screen is there, or has failed to come. */
import { RejectType, type UIRouter } from '@uirouter/core'
import type { Scope } from '#client/core'

/** To be asked before the router begins. */
export const whenFirstScreenIsThere = ({ transitionService }: UIRouter): Promise<void> =>
  new Promise(resolve => {
    // A step that gives way to another, such as one to the sign-in, is not the end.
    const stops = [
      transitionService.onSuccess({}, end),
      transitionService.onError({}, step => step.error().type !== RejectType.SUPERSEDED && end()),
    ]
    function end() {
      for (const stop of stops) stop()
      resolve()
    }
  })

/** In milliseconds: until then connection and processor belong to the first screen, and to what lies beside it. */
const headStart = 1500

/** A busy machine has no idle moment. */
const maxWaitMs = 5000
const whenIdle = (action: () => unknown) =>
  globalThis.requestIdleCallback?.(() => void action(), { timeout: maxWaitMs }) ?? setTimeout(action)
/** For what nobody waits for. */
export async function afterFirstScreen(scope: Scope, router: UIRouter, action: () => unknown): Promise<void> {
  await whenFirstScreenIsThere(router)
  scope.after(headStart, () => whenIdle(action))
}
/** For whoever knows that the first screen is there. */
export const whenHeadStartIsOver = (): Promise<void> =>
  new Promise(resolve => setTimeout(() => whenIdle(resolve), headStart))

export async function endLoadingScreen(router: UIRouter): Promise<void> {
  await whenFirstScreenIsThere(router)
  requestAnimationFrame(() => document.getElementById('tavrik-loading-screen')?.remove())
}
