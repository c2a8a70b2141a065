/**
 * Panes inside each other, such as the columns of a board. The browser itself gives a gesture to one pane at a time,
 * and to the one around it at its edge; here is what it does not do.
 */
import type { Scope, Stop } from '#client/core'

type Axis = 'x' | 'y'

/** In milliseconds: so long after its last event a scroll is over, and its direction is free again. */
const [burstEnd, directionEnd] = [500, 400]

/**
 * Scroll events don't bubble; these do: "tavrik-scroll-y-start", "tavrik-scroll-y" with `deltaY` in its detail,
 * "tavrik-scroll-y-end", and the same for x.
 */
export const bubbleScroll =
  (scope: Scope) =>
  (pane: HTMLElement): Stop => {
    const life = scope.child('bubbling scroll')
    const tell = (name: string, detail?: object) =>
      pane.dispatchEvent(new CustomEvent(`tavrik-scroll-${name}`, { bubbles: true, detail }))
    const last = { x: 0, y: 0 }
    let giveUp: Stop | undefined
    function follow(axis: Axis, position: number): void {
      if (!giveUp) tell(`${axis}-start`)
      if (position !== last[axis]) tell(axis, { [axis === 'x' ? 'deltaX' : 'deltaY']: position - last[axis] })
      last[axis] = position
      giveUp?.()
      giveUp = life.after(burstEnd, () => {
        giveUp = undefined
        tell(`${axis}-end`)
      })
    }
    life.listen(pane, 'scroll', () => {
      if (pane.scrollWidth > pane.clientWidth) follow('x', pane.scrollLeft)
      if (pane.scrollHeight > pane.clientHeight) follow('y', pane.scrollTop)
    })
    return () => life.end()
  }

/**
 * Fingers on a touchpad waver: once it scrolls one way inside this element, it doesn't the other way until it has
 * rested.
 */
export const scrollbarPrefer =
  (scope: Scope, preferred: Axis = 'x') =>
  (element: HTMLElement): Stop => {
    let held: { axis: Axis; until: number } | undefined
    const turn = (event: WheelEvent) => {
      const [x, y] = [Math.abs(event.deltaX), Math.abs(event.deltaY)]
      const axis = x === y ? preferred : x > y ? 'x' : 'y'
      if (event.ctrlKey || event.shiftKey) return
      if (held && event.timeStamp < held.until && held.axis !== axis) event.preventDefault()
      else held = { axis, until: event.timeStamp + directionEnd }
    }
    return scope.listen(element, 'wheel', turn, { passive: false })
  }
