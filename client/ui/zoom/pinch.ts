import { type ObservableValue, type Point, peek, type Scope, type Stop } from '#client/core'

/** How far the first two fingers are apart, and the point between them. */
export function spanOf([one, other]: TouchList | readonly Touch[]): (Point & { distance: number }) | undefined {
  if (!one || !other) return undefined
  const distance = Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY)
  return { x: (one.clientX + other.clientX) / 2, y: (one.clientY + other.clientY) / 2, distance }
}

const wheelStep = 0.025

/**
 * Two fingers, or the wheel with Ctrl, change the factor instead of the size of the page. Its limits are its owner's
 * business.
 */
export const pinchToZoom =
  (scope: Scope, factor$: ObservableValue<number>) =>
  (element: HTMLElement): Stop => {
    const life = scope.child('pinch')
    const active = { passive: false }
    let start: { distance: number; factor: number } | undefined
    const begin = (event: TouchEvent) => {
      const span = spanOf(event.touches)
      start = span?.distance ? { distance: span.distance, factor: peek(factor$) } : undefined
      if (start && event.cancelable) event.preventDefault()
    }
    const move = (event: TouchEvent) => {
      const span = spanOf(event.touches)
      if (start && span) factor$.setValue((start.factor * span.distance) / start.distance)
    }
    const turn = (event: WheelEvent) => {
      if (!event.ctrlKey) return
      event.preventDefault()
      factor$.setValue(peek(factor$) + (event.deltaY < 0 ? -wheelStep : wheelStep))
    }
    for (const type of ['touchstart', 'touchend', 'touchcancel']) life.listen(element, type, begin, active)
    life.listen(element, 'touchmove', move, active)
    life.listen(element, 'wheel', turn, active)
    return () => life.end()
  }
