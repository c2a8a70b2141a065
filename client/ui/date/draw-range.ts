import { listenDuringPress, type Scope, type Stop } from '#client/core'

/** In pixels: a click may jitter. */
const clickTolerance = 5

type Days = readonly [from: Temporal.PlainDate, to: Temporal.PlainDate]
interface Drawing {
  isOn: () => boolean
  /** Null where no day lies below the pointer. */
  onMove: (days: Days | null) => void
  onEnd: (days: Days) => void
}

/**
 * Lets people draw a range over the days of a grid, by mouse or finger: from the day where they press to that where
 * they let go.
 */
export const rangeDrawing =
  (scope: Scope, { isOn, onMove, onEnd }: Drawing) =>
  (grid: HTMLElement): Stop => {
    const life = scope.child('range drawing')
    const dayAt = ({ clientX, clientY }: PointerEvent) => {
      const cell = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>('[data-day]')
      return cell && grid.contains(cell) ? Temporal.PlainDate.from(cell.dataset.day as string) : undefined
    }
    life.listen<PointerEvent>(grid, 'pointerdown', press => {
      const origin = dayAt(press)
      if (
        !isOn() ||
        !press.isPrimary ||
        press.button !== 0 ||
        !origin ||
        (press.target as Element).closest(':disabled')
      )
        return
      const drag = life.child('drag')
      let days: Days | null | undefined
      listenDuringPress<PointerEvent>(drag, window, 'pointermove', move => {
        const distance = Math.max(Math.abs(move.clientX - press.clientX), Math.abs(move.clientY - press.clientY))
        if (days === undefined && distance <= clickTolerance) return
        const day = dayAt(move)
        days = day ? [origin, day] : null
        onMove(days)
      })
      listenDuringPress(drag, window, 'pointerup', () => {
        drag.end()
        if (days === undefined) return
        ignoreNextClick(life)
        onMove(null)
        if (days) onEnd(days)
      })
      listenDuringPress(drag, window, 'pointercancel', () => {
        drag.end()
        onMove(null)
      })
    })
    return () => life.end()
  }

/** The one that ends a drag comes right behind it, if it ends on the element where it began. */
function ignoreNextClick(scope: Scope): void {
  const stop = scope.listen(window, 'click', event => event.stopPropagation(), { capture: true })
  scope.after(0, stop)
}
