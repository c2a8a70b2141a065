/** Moving a number, or a point, from one value to another over some frames. */
import { userPrefersReducedMotion } from '../events/motion'

/** A function is asked again for each frame, so that a target that moves is met. */
type Moving<T> = T | (() => T)

interface Tween<T> {
  from: Moving<T>
  to: Moving<T>
  /** Milliseconds. */
  duration?: number
  onTick: (value: T) => void
}

const between = (from: number, to: number, progress: number): number => from + (to - from) * progress

/** The last value is always `to`. Whoever wants no motion gets only that one. */
export const tween = (given: Tween<number>): Promise<void> => run(given, between)

export interface Point {
  x: number
  y: number
}
export const tweenTranslate = (given: Tween<Point>): Promise<void> =>
  run(given, (from, to, progress) => ({ x: between(from.x, to.x, progress), y: between(from.y, to.y, progress) }))

function run<T>(
  { from, to, duration = 100, onTick }: Tween<T>,
  valueAt: (from: T, to: T, progress: number) => T,
): Promise<void> {
  const now = (value: Moving<T>) => (typeof value === 'function' ? (value as () => T)() : value)
  const length = userPrefersReducedMotion() ? 0 : duration
  const began = Number(document.timeline.currentTime)
  return new Promise(resolve => {
    const tick = (time: number) => {
      const isOver = time - began >= length
      onTick(valueAt(now(from), now(to), isOver ? 1 : Math.max(0, (time - began) / length)))
      if (isOver) resolve()
      else requestAnimationFrame(tick)
    }
    requestAnimationFrame(tick)
  })
}
