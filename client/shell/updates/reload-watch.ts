/** Turns a step from one screen to the next into a load of the whole page, which nobody notices much. */
import type { UIRouter } from '@uirouter/core'

interface Step {
  name: string | undefined
  listShortId: string | undefined
}
/**
 * A new version comes with any step. A page that has only rested for long waits for one that changes the whole screen.
 */
export type Reason = 'new version' | 'long rest'

export function isMomentToReload(reason: Reason, from: Step, to: Step): boolean {
  if (reason === 'new version' || from.name === 'index' || to.name === 'index') return true
  return Boolean(from.listShortId && to.listShortId && from.listShortId !== to.listShortId)
}

/**
 * `canLeave` is asked at each step: while it says no, the step is an ordinary one and the watch stays. So it does after a
 * step that nobody took: a message tells why, which a new page would not have.
 */
export function watchForReload(
  router: UIRouter,
  canLeave: () => boolean,
  load = (address: string) => location.assign(address),
) {
  let reason: Reason | undefined
  router.transitionService.onBefore({}, transition => {
    if (!reason || transition.ignored() || transition.dynamic() || transition.options().custom?.isForced)
      return undefined
    const step = (end: 'from' | 'to') => ({
      name: transition[end]().name,
      listShortId: transition.params(end).listShortId,
    })
    const address = router.stateService.href(transition.to(), transition.params(), { inherit: false, lossy: false })
    if (!address || !isMomentToReload(reason, step('from'), step('to')) || !canLeave()) return undefined
    load(address)
    // Cancelled, the router would write the old address back.
    return new Promise(() => {})
  })
  return (given: Reason): void => {
    if (reason !== 'new version') reason = given
  }
}
