/**
 * Clicks outside, single against double clicks, and long presses, each as a directive: `directive(longClick(scope,
 * openMenu))`.
 */
import { tavrikIsOnMobile } from '../device'
import { didUserIntentToOpenContentInANewTab } from '../events/input-events'
import type { Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { listenDuringPress } from './listen-during-press'

/** They bubble, so that one listener can serve all rows of a list. The detail is the event that caused them. */
const tell = (element: Element, name: 'tavrik-click' | 'tavrik-double-click' | 'tavrik-long-click', detail?: Event) =>
  element.dispatchEvent(new CustomEvent(name, { bubbles: true, detail }))

interface Outside {
  /** What counts as inside although it lies elsewhere. */
  assumeInside?: string
  /** Whose clicks are watched; without it all. */
  clickOutsideContainer?: string
  /** Clicks on what has left the page meanwhile count too. */
  considerDetachedOutside?: boolean
}

/** Only whole clicks count: not those that a script makes, and not the end of a drag. */
export const onClickOutside =
  (
    scope: Scope,
    onClick: (event: MouseEvent) => void,
    { assumeInside, clickOutsideContainer, considerDetachedOutside }: Outside = {},
  ) =>
  (element: HTMLElement): Stop => {
    const life = scope.child('click outside')
    const { didCursorMoveDuringLastClick } = life.service('TavrikGlobalEventService')
    const watched = (clickOutsideContainer && document.querySelector(clickOutsideContainer)) || document
    let stage: 'none' | 'pressed' | 'released' = 'none'
    life.listen(watched, 'mousedown', () => (stage = 'pressed'))
    life.listen(watched, 'mouseup', () => (stage = stage === 'pressed' ? 'released' : 'none'))
    life.listen<MouseEvent>(watched, 'click', event => {
      const isWhole = stage === 'released' && !didCursorMoveDuringLastClick()
      const target = event.target as Element
      stage = 'none'
      if (!isWhole || !(target.isConnected || considerDetachedOutside)) return
      const isInside =
        (target.isConnected && element.contains(target)) || (assumeInside && target.closest(assumeInside))
      if (!isInside) onClick(event)
    })
    return () => life.end()
  }

interface DoubleClick {
  onDoubleClick?: (event: Event) => void
  /** Comes only when no second click can follow any more. */
  onClick?: (event: MouseEvent) => void
  preventDefaultOfClickEvents?: boolean
}

export const doubleClick =
  (scope: Scope, { onClick, onDoubleClick, preventDefaultOfClickEvents = true }: DoubleClick = {}) =>
  (element: HTMLElement): Stop => {
    const life = scope.child('double click')
    let giveUp: Stop | undefined
    life.listen<MouseEvent>(element, 'click', event => {
      if (didUserIntentToOpenContentInANewTab(event)) return
      if (giveUp) return second(event)
      if (preventDefaultOfClickEvents) event.preventDefault()
      giveUp = life.after(tavrikIsOnMobile ? 300 : 200, () => {
        giveUp = undefined
        tell(element, 'tavrik-click', event)
        onClick?.(event)
      })
    })
    function second(event: Event): void {
      if (!giveUp) return
      giveUp()
      giveUp = undefined
      // Else the second touch would end in a click, which would count as a first one.
      if (event.type === 'touchstart') event.preventDefault()
      tell(element, 'tavrik-double-click', event)
      onDoubleClick?.(event)
    }
    if (tavrikIsOnMobile) life.listen(element, 'touchstart', second, { passive: false })
    return () => life.end()
  }

/** In milliseconds, and in pixels. */
const [longTime, stillness] = [500, 2]

export const longClick =
  (scope: Scope, onLongClick?: () => void, { only }: { only?: 'mobile' | 'desktop' } = {}) =>
  (element: HTMLElement): Stop | undefined => {
    if (only && (only === 'mobile') !== tavrikIsOnMobile) return undefined
    const life = scope.child('long click')
    const isOnInnerLink = ({ target }: Event) => target !== element && target instanceof HTMLAnchorElement
    life.listen<PointerEvent>(element, 'pointerdown', down => {
      if (isOnInnerLink(down) || !down.isPrimary || down.button !== 0) return
      const press = life.child('press')
      press.after(longTime, () => {
        press.end()
        tell(element, 'tavrik-long-click')
        onLongClick?.()
      })
      listenDuringPress<PointerEvent>(press, window, 'pointermove', ({ clientX, clientY }) => {
        if (Math.max(Math.abs(clientX - down.clientX), Math.abs(clientY - down.clientY)) > stillness) press.end()
      })
      for (const type of ['pointerup', 'pointercancel'])
        listenDuringPress(press, window, type, () => press.end(), { capture: true })
    })
    if (tavrikIsOnMobile) life.listen(element, 'contextmenu', event => isOnInnerLink(event) || event.preventDefault())
    return () => life.end()
  }
