/** Bringing things into view. */
import { tween } from './tween'

/** So much of the surroundings shows too, in pixels. */
const margin = 50

const axes = {
  x: { start: 'left', end: 'right', size: 'clientWidth', position: 'scrollLeft' },
  y: { start: 'top', end: 'bottom', size: 'clientHeight', position: 'scrollTop' },
} as const

interface IntoView {
  element: Element
  /** What scrolls; without it the scroll pane around the element. */
  container?: Element | null
  animationDuration?: number
  axis?: keyof typeof axes
}

/** Scrolls no further than needed. Of what is larger than its container, the end shows. */
export function scrollIntoView({
  element,
  container = element.closest('[tavrik-ui-scrollpane]'),
  animationDuration = 0,
  axis = 'y',
}: IntoView): void {
  if (!container) return
  const { start, end, size, position } = axes[axis]
  const inner = element.getBoundingClientRect()
  const outer = container.getBoundingClientRect()
  const above = inner[start] - outer[start] - margin
  const below = inner[end] - outer[start] + margin - container[size]
  const distance = below > 0 ? below : Math.min(above, 0)
  if (distance) scrollTo(container, position, container[position] + distance, animationDuration)
}

export const scrollDown = ({
  element,
  animationDuration = 0,
}: {
  element: Element
  animationDuration?: number
}): void => scrollTo(element, 'scrollTop', element.scrollHeight - element.clientHeight, animationDuration)

function scrollTo(container: Element, position: 'scrollLeft' | 'scrollTop', target: number, duration: number): void {
  const set = (value: number) => {
    container[position] = value
  }
  if (duration) void tween({ from: container[position], to: target, duration, onTick: set })
  else set(target)
}
