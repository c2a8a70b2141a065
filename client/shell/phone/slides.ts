/** A screen that is opened from home slides in over it, and out again on the way back. */
import type { Transition } from '@uirouter/core'
import type { Needs, Scope, Stop } from '#client/core'
import { copyOf, type ScreenCopy } from './copies'

/** In milliseconds: an animation that does not tell of its end has ended then. */
export const maxMotionMs = 400

const ways = {
  in: { incomingStands: 'after', outgoing: 'slide-out-to-the-left', incoming: 'slide-in-from-the-right' },
  out: { incomingStands: 'before', outgoing: 'slide-out-to-the-right', incoming: 'slide-in-from-the-left' },
} as const

type Dependencies = Needs<'TavrikRouter' | 'MobileStateTransitionService' | 'appConfig' | 'TavrikGlobalEventService'>

export function slideBetweenStates(page: Scope, container: HTMLElement, needed: Dependencies): void {
  const { TavrikRouter, MobileStateTransitionService: motion, appConfig, TavrikGlobalEventService } = needed
  const getAnimation = appConfig.getInContext('getAnimationParamsForStateTransitionOnMobilePhone')
  /** The old screen covers the page until the router has finished. */
  let waiting: { scope: Scope; outgoing: ScreenCopy } | undefined

  function cover(transition: Transition): void {
    if (motion.isSwipeGestureInProgress() || motion.isTransitionInProgress() || !getAnimation?.(transition)) return
    waiting = { scope: page.child('slide'), outgoing: copyOf(container) }
    const { scope, outgoing } = waiting
    motion.triggerTransitionStart()
    scope.own(motion.triggerTransitionEnd)
    outgoing.show('after', container)
    scope.own(() => outgoing.element.remove())
  }

  function finish(slide: keyof typeof ways | undefined): void {
    if (!waiting) return
    const { scope, outgoing } = waiting
    waiting = undefined
    // The new screen is drawn by then.
    scope.after(0, () => {
      if (!slide) return scope.end()
      const incoming = copyOf(container)
      const { element } = incoming
      outgoing.element.classList.add(`tavrik-mobile-transition--${ways[slide].outgoing}`)
      element.classList.add(`tavrik-mobile-transition--${ways[slide].incoming}`)
      incoming.show(ways[slide].incomingStands, outgoing.element)
      scope.own(() => element.remove())
      scope.own(
        TavrikGlobalEventService.onAnimationEnd({
          element,
          eventFilter: ({ target }) => target === element,
          callback: () => scope.end(),
        }),
      )
      // Once the first frame is drawn, which the second one tells: a busy phone would else be done before anything moved.
      requestAnimationFrame(() => requestAnimationFrame(() => scope.after(maxMotionMs, () => scope.end())))
    })
  }

  const { transitionService } = TavrikRouter
  page.own(transitionService.onBefore({}, cover) as Stop)
  page.own(transitionService.onSuccess({}, transition => finish(getAnimation?.(transition)?.slide)) as Stop)
  // One that is redirected goes on under the same cover.
  page.own(
    transitionService.onError({}, transition => void (transition.error().redirected || finish(undefined))) as Stop,
  )
}
