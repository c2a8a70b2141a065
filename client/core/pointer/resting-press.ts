/**
 * On phones and tablets: a finger that rests on a row and leaves it without a move asks for its actions. One that moves
 * then drags the row, where it can be dragged.
 */
import { tavrikIsOnMobile } from '../device'
import type { Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { listenDuringPress } from './listen-during-press'

/** In milliseconds, and in pixels. */
const minRestMs = 450
const maxMovePx = 10

export const restingPress =
  (scope: Scope, onPress: (pressed: PointerEvent) => void) =>
  (row: HTMLElement): Stop | undefined => {
    if (!tavrikIsOnMobile) return undefined
    const life = scope.child('resting press')
    let down: PointerEvent | undefined
    /** Pastes and marks text by its own menu. */
    const isInField = ({ target }: Event) =>
      (target as Element).closest('input:not([type=checkbox], [type=radio]), textarea, [contenteditable]') !== null
    // The browser's own menu for links would take the press.
    life.listen(row, 'contextmenu', event => {
      if (!isInField(event)) event.preventDefault()
    })
    life.listen<PointerEvent>(row, 'pointerdown', event => {
      down = event.isPrimary && event.pointerType !== 'mouse' && !isInField(event) ? event : undefined
    })
    life.listen<PointerEvent>(row, 'pointercancel', () => {
      down = undefined
    })
    // The finger may be bound to the page by then, as that of a drag.
    life.listen<PointerEvent>(
      window,
      'pointerup',
      up => {
        const pressed = down
        down = undefined
        const isResting =
          pressed?.pointerId === up.pointerId &&
          up.timeStamp - pressed.timeStamp >= minRestMs &&
          Math.hypot(up.clientX - pressed.clientX, up.clientY - pressed.clientY) <= maxMovePx
        if (!isResting) return
        const release = life.child('release')
        // The click that this press still brings would open the entry.
        listenDuringPress(
          release,
          window,
          'click',
          event => {
            event.preventDefault()
            event.stopPropagation()
          },
          { capture: true },
        )
        release.after(50, () => {
          release.end()
          onPress(pressed)
        })
      },
      { capture: true },
    )
    return () => life.end()
  }
