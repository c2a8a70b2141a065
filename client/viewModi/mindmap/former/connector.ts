/**
 * The curve between a node of the former map and its parent. The further out, the thinner it is.
 * It leaves the node's edge and reaches that of the parent sideways, or up and down where one stands over the other.
 */
import type { Point } from '#client/core'

/** In pixels at the present zoom. */
export const getLineWidth = (zoom: number, depth: number): number => Math.max(2, zoom * (12 - 2 * depth))

/** In pixels at the present zoom: `inner` is the card, `outer` has the edge below it, too. */
export interface CardBox {
  width: number
  inner: number
  outer: number
}

interface Connected {
  depth: number
  /** From the parent's corner, at full size. */
  offset: Point
  node: CardBox
  parent: CardBox
  zoom: number
}

/** Counted from the upper left corner of the node. */
export function connectorPath({ depth, offset, node, parent, zoom }: Connected): string {
  const x = offset.x * zoom
  const y = offset.y * zoom
  const line = getLineWidth(zoom, depth)
  const half = line / 2
  const isLeft = x + node.width / 2 < parent.width / 2
  let [width, left, startsLeft, isOver] = [0, 0, false, false]
  if (isLeft && Math.abs(x) > node.width) [width, left, startsLeft] = [Math.abs(x) - node.width + 1, node.width, true]
  else if (isLeft) [width, left, isOver] = [node.width + x, -x, true]
  else if (x > parent.width) [width, left] = [x - parent.width + 1, parent.width - x]
  else [width, startsLeft, isOver] = [parent.width - x, true, true]
  width = Math.max(width, line)

  const isAbove = y + node.inner < parent.inner
  const top = isAbove ? node.inner : parent.inner - y
  const height = isAbove ? parent.outer - y - node.inner : node.outer - top
  const thicker = (getLineWidth(zoom, depth - 1) - line) / 2
  const start = { x: startsLeft ? 0 : width, y: isAbove ? half : height - half }
  const end = { x: startsLeft ? width : 0, y: isAbove ? height - half - thicker : half + thicker }

  let handles: [Point, Point]
  if (isOver) {
    const inwards = startsLeft ? half : -half
    start.x += inwards
    end.x -= inwards
    if (start.x === end.x) start.y += isAbove ? -line : line
    handles = [
      { x: start.x, y: Math.abs(start.y - end.y) / 2 },
      { x: end.x, y: start.y > end.y ? start.y / 5 : end.y - end.y / 5 },
    ]
  } else {
    handles = [
      { x: Math.abs(start.x - end.x) / 2, y: start.y },
      { x: start.x > end.x ? start.x / 5 : end.x - end.x / 5, y: end.y },
    ]
  }
  const write = (point: Point) => `${left + point.x},${top + point.y}`
  return `M${write(start)} C${write(handles[0])} ${write(handles[1])} ${write(end)}`
}

/** The same line, counted from a point so far to the left and above. */
export const shiftPath = (path: string, { x, y }: Point): string =>
  path.replace(/(-?[\d.e-]+),(-?[\d.e-]+)/g, (_, left, top) => `${Number(left) + x},${Number(top) + y}`)
