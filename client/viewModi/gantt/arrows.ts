/**
 * How an arrow runs from the bar that others wait for to the one that waits. Pure geometry: it begins beside the waiting
 * bar, where its head is, and ends at the other one.
 */
import type { DependencyType } from '#shared/constants/data-model/fields'

export interface Point {
  x: number
  y: number
}
export interface BarBox {
  left: number
  top: number
  width: number
  height: number
}

/** In pixels: between a bar and what leaves it, and of a corner. */
const [distance, radius, gap] = [10, 5, 5]

/** The first letter of a type is the end of the bar that waits, the second that of the other. */
export const isAtStart = (end: string | undefined): boolean => end === 's'
export const anchorOf = ({ left, top, width, height }: BarBox, atStart: boolean): Point => ({
  x: atStart ? left : left + width,
  y: top + height / 2,
})

function waypointsOf(type: DependencyType, start: Point, end: Point, rowHeight: number): Point[] {
  const isAhead = end.x > start.x
  const half = rowHeight / 2
  const at = (x: number, y: number): Point => ({ x, y })
  if (type === 'ss') {
    const x = isAhead ? start.x - distance : end.x - distance
    return [at(x, start.y), at(x, end.y), end]
  }
  if (type === 'ff') {
    const x = isAhead ? end.x + distance : start.x + distance
    return [at(x, start.y), at(x, end.y), end]
  }
  if (type === 'fs') {
    if (isAhead) return [at(end.x - distance, start.y), at(end.x - distance, end.y), end]
    return [
      at(start.x + distance, start.y),
      at(start.x + distance, end.y + half),
      at(end.x - distance, end.y + half),
      at(end.x - distance, end.y),
      end,
    ]
  }
  if (!isAhead) return [at(start.x - distance, start.y), at(start.x - distance, end.y), end]
  const between = end.y < start.y ? start.y - half : start.y + half * 3
  return [
    at(start.x - distance, start.y),
    at(start.x - distance, between),
    at(end.x + distance, between),
    at(end.x + distance, end.y),
    end,
  ]
}

const arc = (x: number, y: number, isClockwise: boolean) => `a${radius},${radius} 0 0 ${Number(isClockwise)} ${x},${y}`

/** A corner at `corner`, and the line on from there. */
function turn(before: Point, corner: Point, next: Point): string {
  if (next.y !== corner.y) {
    const isUp = next.y < corner.y
    const isBackwards = corner.x < before.x
    const x = isBackwards ? -radius : radius
    const y = isUp ? -radius : radius
    return `${arc(x, y, isUp === isBackwards)} L${next.x + x},${next.y - y}`
  }
  const isBackwards = next.x < corner.x
  const wasUp = corner.y < before.y
  const curve = arc(isBackwards ? -radius : radius, wasUp ? -radius : radius, isBackwards !== wasUp)
  return isBackwards && corner.x - next.x === radius ? curve : `${curve} L${next.x},${next.y}`
}

/** The commands of an SVG path. */
export function arrowPath(type: DependencyType, source: Point, target: Point, rowHeight: number): string {
  const start = { x: source.x + (isAtStart(type[0]) ? -gap : gap), y: source.y }
  const points = [start, ...waypointsOf(type, start, target, rowHeight)]
  const [first, second] = points as [Point, Point]
  const turns = points.slice(2).map((next, place) => turn(points[place] as Point, points[place + 1] as Point, next))
  return [`M${first.x},${first.y}`, `L${second.x},${second.y}`, ...turns].join(' ')
}

/** Its tip touches the bar that waits. */
export function arrowHead({ x, y }: Point, atStart: boolean): string {
  const back = atStart ? x - gap : x + gap
  return `${x},${y} ${back},${y - gap} ${back},${y + gap}`
}
