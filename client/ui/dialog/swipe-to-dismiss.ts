/** Dialogs on touch screens are pulled down to close them. A page that is scrolled down scrolls up first. */
import { type Stop, tavrikIsOnTouchScreen } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { DialogContainer } from './container'
import { isKeyboardOpen } from './focus'

/** In pixels: from where on it is a swipe, closes the dialog, or was meant for scrolling the other way. */
const distances = { begins: 5, closes: 100, refuses: -50 }

export const dismissBySwipe =
  (container: DialogContainer) =>
  (window: HTMLElement): Stop | undefined => {
    const { dialogConfig, base, pages, scope } = container
    if (!tavrikIsOnTouchScreen || !dialogConfig.options.swipeToDismiss || globalThis.window.top !== globalThis.window)
      return undefined
    let start: number | undefined
    let moved = 0

    const end = () => {
      start = undefined
      moved = 0
      const { box } = container
      if (box) box.style.transform = box.style.transition = ''
    }
    scope.listen<TouchEvent>(window, 'touchstart', event => {
      if (event.defaultPrevented || isKeyboardOpen()) return
      if (!isInScrolledPane(event.target as Element)) start = event.touches[0]?.clientY
    })
    scope.listen<TouchEvent>(window, 'touchmove', event => {
      const { box } = container
      if (start === undefined || !box) return
      const distance = (event.touches[0]?.clientY ?? start) - start
      if (!moved && distance < distances.refuses) return end()
      if (!moved && distance <= distances.begins) return
      moved = distance
      box.style.transition = 'none'
      box.style.transform = `translateY(${distance < -1 ? -2 * Math.log2(-distance) : distance}px)`
    })
    scope.listen(window, 'touchend', () => {
      const isFar = moved > distances.closes
      end()
      if (isFar) void pages.cancel(base, reasonsToCloseDialog.swipeToDismiss)
    })
    return undefined
  }

function isInScrolledPane(element: Element): boolean {
  for (
    let pane = element.closest('[tavrik-ui-scrollpane]');
    pane;
    pane = pane.parentElement?.closest('[tavrik-ui-scrollpane]') ?? null
  ) {
    if (pane.scrollTop > 0) return true
  }
  return false
}
