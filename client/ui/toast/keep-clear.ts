/**
 * Toasts stand above the lines at the end of the page in which people write, or choose what to do with a selection: a
 * reminder stays until somebody decides, and must not take a half-written comment away from its writer.
 */
import type { Stop } from '#client/core'

const lines = new Set<HTMLElement>()
let stack: HTMLElement | undefined

export function placeToasts(): void {
  if (!stack) return
  const { left, right } = stack.getBoundingClientRect()
  const tops = [...lines]
    .map(line => line.getBoundingClientRect())
    .filter(line => line.height && line.right > left && line.left < right)
    .map(({ top }) => top)
    // Toasts don't reach what lies higher.
    .filter(top => top > innerHeight / 2 && top < innerHeight)
  stack.style.setProperty('--ui-toasts-line', `${tops.length ? Math.round(innerHeight - Math.min(...tops)) : 0}px`)
}

/** For the element that holds the toasts. */
export function standsAboveLines(element: HTMLElement): Stop {
  stack = element
  const listening = new AbortController()
  let frame = 0
  // A line may come into sight below a toast that stays.
  const follow = () => {
    if (!frame && element.querySelector('.ui-toast'))
      frame = requestAnimationFrame(() => {
        frame = 0
        placeToasts()
      })
  }
  const options = { capture: true, passive: true, signal: listening.signal }
  addEventListener('scroll', follow, options)
  addEventListener('focusin', follow, options)
  addEventListener('resize', placeToasts, options)
  placeToasts()
  return () => {
    listening.abort()
    if (stack === element) stack = undefined
  }
}

/** For a directive: no toast covers this line, however much it grows. */
export function keptFromToasts(line: HTMLElement): Stop {
  lines.add(line)
  const observer = new ResizeObserver(placeToasts)
  observer.observe(line)
  return () => {
    lines.delete(line)
    observer.disconnect()
    placeToasts()
  }
}
