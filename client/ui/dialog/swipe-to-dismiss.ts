/** Dialogs on touch screens are pulled down to close them. What is scrolled down scrolls up first. */
import { tavrikIsOnTouchScreen } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { DialogContainer } from './container'
import { isKeyboardOpen } from './focus'

/** In pixels: from where on it is a swipe, closes the dialog, or was meant for scrolling the other way. */
const distances = { begins: 5, closes: 100, refuses: -50 }

export const dismissBySwipe =
  (container: DialogContainer) =>
  (window: HTMLElement): undefined => {
    const isFramed = globalThis.window.top !== globalThis.window
    if (tavrikIsOnTouchScreen && !isFramed && container.dialogConfig.options.swipeToDismiss)
      followSwipe(container, window)
  }

export function followSwipe(container: DialogContainer, window: HTMLElement): void {
  const { base, pages, scope } = container
  let start: { x: number; y: number } | undefined
  let moved = 0

  const end = () => {
    start = undefined
    moved = 0
    const { box } = container
    if (box) box.style.transform = box.style.transition = ''
  }
  scope.listen<TouchEvent>(window, 'touchstart', event => {
    const [finger] = event.touches
    if (event.defaultPrevented || isKeyboardOpen() || !finger) return
    start = isScrolledDown(event.target as Element, window) ? undefined : { x: finger.clientX, y: finger.clientY }
  })
  scope.listen<TouchEvent>(window, 'touchmove', event => {
    const { box } = container
    const [finger] = event.touches
    if (!start || !finger || !box) return
    const aside = Math.abs(finger.clientX - start.x)
    const distance = finger.clientY - start.y
    // Also sideways: a finger on a slider or a row of tabs wavers.
    const isOtherWay = distance < distances.refuses || aside > Math.max(distance, distances.begins)
    if (!moved && isOtherWay) return end()
    if (!moved && distance <= distances.begins) return
    moved = distance
    box.style.transition = 'none'
    box.style.transform = `translateY(${distance < -1 ? -2 * Math.log2(-distance) : distance}px)`
  })
  // The system takes the finger, as for its own gestures.
  scope.listen(window, 'touchcancel', end)
  scope.listen(window, 'touchend', () => {
    const isFar = moved > distances.closes
    end()
    if (isFar) void pages.cancel(base, reasonsToCloseDialog.swipeToDismiss)
  })
}

/** Whatever scrolls: a pane, a menu, a long text in its field. */
function isScrolledDown(touched: Element, window: Element): boolean {
  for (let part: Element | null = touched; part && part !== window; part = part.parentElement) {
    // Panes on iOS are never at their very edge.
    if (part.scrollTop > 1) return true
  }
  return false
}
