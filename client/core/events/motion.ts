/**
 * The ends of transitions and animations. What bubbles up from inside an element is heard too: filter by
 * `event.target`.
 */
import type { Stop } from '../reactive/observable'

interface MotionEnd<E extends Event> {
  element: Element
  /** Only the answer false drops an event. */
  eventFilter?: (event: E) => unknown
  callback: (event: E) => void
}

const onEnd =
  <E extends Event>(type: 'transitionend' | 'animationend') =>
  ({ element, eventFilter, callback }: MotionEnd<E>): Stop => {
    const hear = (event: Event) => {
      if (eventFilter?.(event as E) !== false) callback(event as E)
    }
    element.addEventListener(type, hear)
    return () => element.removeEventListener(type, hear)
  }

export const onTransitionEnd = onEnd<TransitionEvent>('transitionend')
export const onAnimationEnd = onEnd<AnimationEvent>('animationend')

interface TransitionWait {
  element: Element
  eventFilter?: (event: TransitionEvent) => unknown
  /** Milliseconds. Without it the wait lasts for ever when no transition ends. */
  maxTransitionTime?: number
}

export function awaitTransitionEnd({ element, eventFilter, maxTransitionTime }: TransitionWait): Promise<void> {
  return new Promise(resolve => {
    const finish = () => {
      stop()
      clearTimeout(timer)
      resolve()
    }
    const stop = onTransitionEnd({ element, eventFilter, callback: finish })
    const timer = maxTransitionTime === undefined ? undefined : setTimeout(finish, maxTransitionTime)
  })
}

export const userPrefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches
