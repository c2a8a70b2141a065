/** A finger from the left edge pulls the screen away and shows home beneath it. */
import { clamp } from 'es-toolkit'
import type { Needs, Scope, Stop } from '#client/core'
import { blankCopy, copyOf, type ScreenCopy } from './copies'
import { maxMotionMs } from './slides'

/**
 * In pixels: where the finger has to land, how far it may stray up or down, and how far it has to go before the screen
 * follows.
 */
const [edge, stray, slack] = [20, 15, 10]
/** Of the width: let go beyond it, the screen goes. */
const farEnough = 0.8
const letGo = 'transform 150ms ease, clip-path 150ms ease'

type Dependencies = Needs<
  'TavrikRouter' | 'MobileStateTransitionService' | 'TavrikUiDialogService' | 'TavrikGlobalEventService'
>

/**
 * Until the finger is lifted, or the system takes it for itself. A move that `onMove` answers with true scrolls
 * nothing.
 */
function followFinger(
  scope: Scope,
  target: EventTarget,
  onMove: (touch: Touch) => boolean,
  onEnd: (liftedAt: Touch | undefined) => void = () => {},
): void {
  function move(event: TouchEvent): void {
    const [touch] = event.touches
    if (touch && onMove(touch) && event.cancelable) event.preventDefault()
  }
  scope.listen(target, 'touchmove', move, { passive: false })
  for (const type of ['touchend', 'touchcancel']) {
    scope.listen<TouchEvent>(target, type, ({ changedTouches }) => {
      scope.end()
      onEnd(type === 'touchend' ? changedTouches[0] : undefined)
    })
  }
}

export function swipeBackHome(page: Scope, container: HTMLElement, needed: Dependencies): void {
  const {
    TavrikRouter: router,
    MobileStateTransitionService: motion,
    TavrikUiDialogService,
    TavrikGlobalEventService,
  } = needed
  /** Home as it was left. */
  let home: ScreenCopy | undefined
  const keepHome = () => {
    home = copyOf(container)
  }
  page.own(router.transitionService.onBefore({ from: 'index' }, keepHome) as Stop)

  function pull(target: EventTarget, startX: number): void {
    motion.triggerSwipeGestureStart()
    const width = document.body.clientWidth
    const front = copyOf(container)
    const back = home ?? blankCopy()
    function place(distance: number): void {
      const hidden = clamp(1 - distance / width, 0, 1)
      front.element.style.transform = `translateX(${distance}px)`
      Object.assign(back.element.style, {
        transform: `translateX(${-33 * hidden}%)`,
        clipPath: `inset(0 ${67 * hidden}% 0 0)`,
      })
    }
    front.element.classList.add('tavrik-mobile-transition--elevate')
    place(0)
    front.show('after', container)
    back.show('before', front.element)

    function follow({ clientX }: Touch): boolean {
      place(Math.max(clientX - startX, 0))
      return true
    }
    async function release(liftedAt: Touch | undefined): Promise<void> {
      if (liftedAt && liftedAt.clientX > farEnough * width) await router.stateService.go('index').catch(() => {})
      const isHome = router.globals.current.name === 'index'
      for (const { element } of [front, back]) element.style.transition = letGo
      requestAnimationFrame(() => place(isHome ? width : 0))
      await TavrikGlobalEventService.awaitTransitionEnd({ element: front.element, maxTransitionTime: maxMotionMs })
      for (const { element } of [front, back]) element.remove()
      back.element.style.transition = ''
      if (isHome) home = undefined
      motion.triggerSwipeGestureEnd()
    }
    followFinger(page.child('swipe'), target, follow, release)
  }

  function watch({ touches, target }: TouchEvent): void {
    const [start] = touches
    if (!start || !target || touches.length > 1 || start.clientX >= edge || router.globals.current.name === 'index')
      return
    if (
      TavrikUiDialogService.areThereOpenDialogs() ||
      motion.isSwipeGestureInProgress() ||
      motion.isTransitionInProgress()
    )
      return
    const detection = page.child('mobilePhoneSwipeGestureDetection')
    // A touch stays with the element on which it began, also when that leaves the page.
    followFinger(detection, target, ({ clientX, clientY }) => {
      const across = clientX - start.clientX
      const down = Math.abs(clientY - start.clientY)
      if (down > stray || across > slack) detection.end()
      if (down <= stray && across > slack) pull(target, clientX)
      return down <= stray && across > down
    })
  }
  page.listen(document.body, 'touchstart', watch, { passive: true })
}
