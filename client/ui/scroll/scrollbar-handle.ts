/** Where the handle of a scrollbar stands, and where its content goes when people use it. All in pixels. */

interface Track {
  /** How much of the content is in sight, and how much there is. */
  viewportSize: number
  canvasSize: number
}

const shortestHandle = 50
/** Between the track and the edges of what it scrolls. */
const margins = 4

export function handleOf(
  { viewportSize, canvasSize }: Track,
  scrollOffset: number,
  isReversed = false,
): { size: number; offset: number } {
  const available = viewportSize - margins
  const zoom = viewportSize / canvasSize
  const size = Math.max(Math.min(Math.round(available * zoom), available), shortestHandle)
  const fromStart = isReversed ? canvasSize - available + scrollOffset : scrollOffset
  return { size, offset: Math.max(Math.min(fromStart * zoom, available - size), 0) }
}

interface Press {
  /** Where the pointer was pressed and how far the content was scrolled then. */
  at: number
  scrollOffset: number
}

/** Dragging the handle along a track of this length. */
export const offsetAfterDrag = (length: number, canvasSize: number, press: Press, now: number): number =>
  press.scrollOffset + (now - press.at) / (length / canvasSize)

/** A press beside the handle puts its middle under the pointer. */
export function offsetAtPointer(length: number, canvasSize: number, pointer: number): number {
  const factor = length / canvasSize
  return (pointer - Math.max(length * factor, shortestHandle) / 2) / factor
}
