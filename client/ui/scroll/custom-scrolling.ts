/** Wheel and touch for content that a model moves, as in long lists, with the glide after a swipe. */
import { type Observable, type ObservableValue, peek, type Scope, type Stop } from '#client/core'
import { scrolledBy } from './scroll-position'

interface CustomScrolling {
  scrollTop$: ObservableValue<number>
  scrollLeft$: ObservableValue<number>
  /** While something else uses the pointer, such as a column that is made wider. */
  isDisabled$?: Observable<boolean>
}

interface Way {
  x: number
  y: number
}

/** People mean one direction, also when their finger wavers. */
const alongOneAxis = ({ x, y }: Way): Way => (Math.abs(x) > Math.abs(y) ? { x, y: 0 } : { x: 0, y })

/** For wheels that count lines: what they say then, and how many pixels a line is. */
const lines = { deltaMode: 1, height: 10 }

export function wheelWay({
  deltaX,
  deltaY,
  deltaMode,
  shiftKey,
}: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode' | 'shiftKey'>): Way {
  const unit = deltaMode === lines.deltaMode ? lines.height : 1
  const way = { x: deltaX * unit, y: deltaY * unit }
  return alongOneAxis(shiftKey ? { x: way.y, y: way.x } : way)
}

/**
 * Milliseconds a step; how far it goes at one pixel a millisecond; what is left of the speed after it; and when it
 * ends.
 */
const glide = { step: 17, distance: 30, friction: 0.95, end: 0.01 }

export const customScrolling =
  (scope: Scope, { scrollTop$, scrollLeft$, isDisabled$ }: CustomScrolling) =>
  (element: HTMLElement): Stop => {
    const life = scope.child('scrolling')
    const { isMultiTouchGesture } = life.service('TavrikGlobalEventService')
    const isDisabled = () => isDisabled$ !== undefined && peek(isDisabled$)
    const move = ({ x, y }: Way) => {
      if (y) scrollTop$.setValue(peek(scrollTop$) + y)
      if (x) scrollLeft$.setValue(peek(scrollLeft$) + x)
    }
    let touch: Scope | undefined
    life.own(scrolledBy(element, scrollTop$, scrollLeft$))

    const scrollByWheel = (event: WheelEvent) => {
      if (isDisabled()) return
      event.preventDefault()
      move(wheelWay(event))
    }
    life.listen(element, 'wheel', scrollByWheel, { passive: false })

    life.listen<TouchEvent>(element, 'touchstart', start => {
      touch?.end()
      const [finger] = start.touches
      if (isDisabled() || isMultiTouchGesture(start) || !finger) return
      const present = life.child('touch')
      touch = present
      let last = { x: finger.screenX, y: finger.screenY, at: start.timeStamp }
      let speed: Way = { x: 0, y: 0 }

      present.listen<TouchEvent>(element, 'touchmove', event => {
        const [moved] = event.touches
        if (isDisabled() || !moved) return present.end()
        const way = alongOneAxis({ x: last.x - moved.screenX, y: last.y - moved.screenY })
        const elapsed = event.timeStamp - last.at
        if (elapsed >= 1) speed = { x: way.x / elapsed, y: way.y / elapsed }
        last = { x: moved.screenX, y: moved.screenY, at: elapsed >= 1 ? event.timeStamp : last.at }
        move(way)
      })
      present.listen(element, 'touchend', () => {
        present.end()
        touch = life.child('glide')
        glideOn(touch, speed, move)
      })
    })
    return () => life.end()
  }

function glideOn(scope: Scope, from: Way, move: (way: Way) => void): void {
  let speed = from
  scope.every(glide.step, () => {
    if (Math.max(Math.abs(speed.x), Math.abs(speed.y)) < glide.end) return scope.end()
    move({ x: speed.x * glide.distance, y: speed.y * glide.distance })
    speed = { x: speed.x * glide.friction, y: speed.y * glide.friction }
  })
}
