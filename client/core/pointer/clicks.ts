/** Long presses, as a directive: `directive(longClick(scope, openMenu))`. */
import { tavrikIsOnMobile } from '../device'
import type { Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { listenDuringPress } from './listen-during-press'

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
        element.dispatchEvent(new CustomEvent('tavrik-long-click', { bubbles: true }))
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
