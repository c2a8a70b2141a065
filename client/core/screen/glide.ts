/** Lets elements glide to where a new order puts them, so that people can follow what went where. */
import { userPrefersReducedMotion } from '../events/motion'

const duration = 300

/** Nobody watches a hidden page, and its animations would not end. */
export const canGlide = (): boolean => !document.hidden && !userPrefersReducedMotion()

/**
 * Call it while the elements, given in their new order, still stand in their old places; the drawing must follow at
 * once.
 */
export async function glide(elements: readonly HTMLElement[]): Promise<void> {
  const places = elements.map(element => element.getBoundingClientRect())
  await new Promise(requestAnimationFrame)
  // All are measured before the first one starts: each start would make the browser work out the layout anew.
  const distances = elements.map((element, index) =>
    distance(places[index] as DOMRect, element.getBoundingClientRect()),
  )
  await Promise.allSettled(
    elements.map((element, index) => move(element, distances[index] as Distance, elements.length - index)),
  )
}

interface Distance {
  x: number
  y: number
}

const distance = (from: DOMRect, to: DOMRect): Distance => ({ x: from.left - to.left, y: from.top - to.top })

async function move(element: HTMLElement, { x, y }: Distance, layer: number): Promise<void> {
  if (!x && !y) return
  Object.assign(element.style, { position: 'relative', zIndex: layer })
  const animation = element.animate({ transform: [`translate(${x}px, ${y}px)`, 'none'] }, { duration, easing: 'ease' })
  await animation.finished.catch(() => {})
  Object.assign(element.style, { position: '', zIndex: '' })
}
