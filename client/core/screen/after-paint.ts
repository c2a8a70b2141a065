/**
 * For work that nobody waits for as they do for the screen itself, such as drawing what lies beside it or out of sight.
 */
import type { Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { RouterContext } from '../router'

/** In milliseconds. A screen can be slow to come, and a hidden page paints nothing. */
const maxWaitMs = 200

/** Runs `action` once the present screen is painted, and that which a click has opened meanwhile. */
export function afterPaint(outer: Scope, action: () => void): Stop {
  const scope = outer.child('giving way')
  const globals = scope.find(RouterContext)?.globals
  function run(): void {
    scope.end()
    action()
  }
  function awaitPicture(): void {
    const frame = requestAnimationFrame(() => {
      const opening = globals?.transition
      const last = globals?.lastStartedTransitionId
      // Behind the painting, and behind what people have done during it.
      const look = () =>
        scope.isEnded || (opening || last !== globals?.lastStartedTransitionId ? awaitPicture() : run())
      ;(globalThis.requestIdleCallback ?? setTimeout)(look)
    })
    scope.own(() => cancelAnimationFrame(frame))
  }
  awaitPicture()
  scope.after(maxWaitMs, run)
  return () => scope.end()
}
