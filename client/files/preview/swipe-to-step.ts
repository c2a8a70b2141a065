import type { Scope, Stop } from '#client/core'

/** In pixels, and how much further across than up or down. */
const [neededWay, slant] = [50, 2]

/**
 * On phones and tablets: a finger that wipes a picture aside brings the next one, to the left, or the previous one.
 * A magnified picture is moved by it instead.
 */
export const swipeToStep =
  (scope: Scope, onStep: (by: 1 | -1) => void) =>
  (element: HTMLElement): Stop => {
    const life = scope.child('swipe to step')
    let start: Touch | undefined
    const whole = '.tavrik-ui-zoom-container:not(.is-zoomed)'
    // Before the picture, which keeps its touches to itself.
    const options = { capture: true, passive: true }
    life.listen<TouchEvent>(
      element,
      'touchstart',
      ({ target, touches }) => {
        start = touches.length === 1 && (target as Element).closest(whole) ? touches[0] : undefined
      },
      options,
    )
    life.listen<TouchEvent>(
      element,
      'touchend',
      ({ changedTouches: [end] }) => {
        if (!start || !end) return
        const [x, y] = [end.clientX - start.clientX, end.clientY - start.clientY]
        start = undefined
        if (Math.abs(x) >= neededWay && Math.abs(x) > slant * Math.abs(y)) onStep(x < 0 ? 1 : -1)
      },
      options,
    )
    life.listen(element, 'touchcancel', () => (start = undefined), options)
    return () => life.end()
  }
