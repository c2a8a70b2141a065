/**
 * While something is held near the edge of what scrolls, that scrolls: the faster, the further out. Areas around it do
 * too.
 */
import { type Point, peek, type Stop } from '#client/core'
import type { Drag } from './dragging'

type Direction = 'x' | 'y' | 'both'
type Bounds = Pick<DOMRect, 'top' | 'right' | 'bottom' | 'left'>

interface Area {
  direction?: Direction
  /** In the window, where they are not the element's own: beside a column that stays, below a head that stays. */
  getBounds?: () => Bounds
}
const areas = new WeakMap<Element, Area>()

/** Only for an area that has something to say: all others are found by themselves. */
export const dragAndDropScroll =
  (area: Area) =>
  (element: HTMLElement): Stop => {
    areas.set(element, area)
    return () => areas.delete(element)
  }

/** In pixels: inside the left and right edge of an area, and inside the upper and lower edge of the window. */
const [side, band] = [100, 50]

/** In pixels for each 100 ms. */
export function speedAt({ x, y }: Point, { top, right, bottom, left }: Bounds, windowHeight: number): Point {
  const depth = (forwards: number, back: number) => (forwards > 0 ? forwards : back > 0 ? -back : 0)
  let [down, up] = [y - bottom, top - y]
  if (y >= windowHeight - band && down <= band) down = 1.5 * (y - (windowHeight - band))
  else if (y <= band && up <= band) up = 1.5 * (band - y)
  return { x: depth(x - (right - side), left + side - x) / 2, y: depth(down, up) / 2 }
}

interface EdgeScrolling {
  direction?: Direction
  /**
   * The areas around this one scroll: the container that was entered last. Without it, those around the dragged
   * element.
   */
  within?: () => Element | null | undefined
}

export function scrollAtEdges(drag: Drag, { direction, within }: EdgeScrolling = {}): void {
  if (drag.by === 'keys') return
  const home = drag.element.parentElement
  let inner: Element | null | undefined
  let found: Scrolling[] = []
  drag.onFrame(elapsed => {
    const present = within?.() ?? home
    if (present !== inner) found = scrollingAround(present, direction)
    inner = present
    for (const area of found) scroll(area, peek(drag.point$), Math.min(elapsed, 100))
  })
}

interface Scrolling {
  element: Element
  axes: readonly ('x' | 'y')[]
  /** Browsers scroll by whole pixels, and a slow frame's share is less. */
  rest: Point
}

function scrollingAround(inner: Element | null, asked: Direction | undefined): Scrolling[] {
  const found: Scrolling[] = []
  for (let element = inner; element; element = element.parentElement) {
    const { overflowX, overflowY, position } = getComputedStyle(element)
    const direction = asked ?? areas.get(element)?.direction ?? 'both'
    const isKnown = areas.has(element) || element === document.scrollingElement
    const scrolls = { x: isKnown || /auto|scroll/.test(overflowX), y: isKnown || /auto|scroll/.test(overflowY) }
    const axes = (['x', 'y'] as const).filter(axis => scrolls[axis] && (direction === 'both' || direction === axis))
    if (axes.length) found.push({ element, axes, rest: { x: 0, y: 0 } })
    if (position === 'fixed') break
  }
  return found
}

const positions = { x: 'scrollLeft', y: 'scrollTop' } as const

function scroll({ element, axes, rest }: Scrolling, point: Point, elapsed: number): void {
  const own =
    element === document.scrollingElement ? new DOMRect(0, 0, innerWidth, innerHeight) : element.getBoundingClientRect()
  const speed = speedAt(point, areas.get(element)?.getBounds?.() ?? own, innerHeight)
  for (const axis of axes) {
    const way = rest[axis] + (speed[axis] * elapsed) / 100
    rest[axis] = way % 1
    if (Math.abs(way) < 1) continue
    element[positions[axis]] += Math.trunc(way)
    element.dispatchEvent(new Event('tavrik-ui-drag-scroll'))
  }
}
