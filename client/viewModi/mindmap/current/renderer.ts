/**
 * How the current mind map looks, worked out from its settings alone: lines, colours and overview. The page and the image
 * use the same rules.
 */
import type { Point } from '#client/core'
import { categoryColors } from '#shared/formats/colors'
import { getLighterColor } from '#shared/utils/colors'
import type { BranchColors, NodeOffset, NodeOffsets } from '#shared/views/map-nodes'
import { type MapNode, type MapNodes, minNodeHeightPx, nodeWidth, usualOffset } from '../map/scene'

/** Of a line and of the edge under a card, in pixels at full size. */
export const lineWidth = 3
const noColor = '#000000'
const lighterPerLevel = 0.04

/** A branch has the colour of the node at the top. */
export const branchOf = ({ id, path }: MapNode): string => path[0] ?? id

/** Lighter from the third level on. */
export function getBranchColor(node: MapNode, colors: BranchColors): string {
  const color = colors[branchOf(node)] ?? noColor
  return node.path.length > 1 ? getLighterColor(color, lighterPerLevel * node.path.length) : color
}

const pickable = categoryColors.filter(color => !color.showOnlyInExtendedPicker).map(({ colorHex }) => colorHex)
/** Neighbours in the palette look alike: each next branch takes one from further on. */
const stride = 7

/** Colours for the branches that have none: those that no other branch has, as long as there are any. */
export function colorMissing(nodes: MapNodes, colors: BranchColors): Record<string, string> {
  const missing = [...nodes.values()].filter(({ id, path }) => !path.length && !colors[id])
  if (!missing.length) return {}
  const counts = new Map(pickable.map(color => [color, 0]))
  const take = (color: string) => counts.set(color, (counts.get(color) ?? 0) + 1)
  for (const { id, path } of nodes.values()) if (!path.length && colors[id]) take(colors[id])
  const inTurn = pickable.map((_, index) => pickable[(index * stride) % pickable.length] as string)
  return Object.fromEntries(
    missing.map(({ id }) => {
      const least = Math.min(...inTurn.map(color => counts.get(color) ?? 0))
      const color = inTurn.find(each => counts.get(each) === least) as string
      take(color)
      return [id, color]
    }),
  )
}

interface Connection {
  /** From the parent's corner. */
  offset: NodeOffset
  height: number
  parentHeight: number
  /** The root has no edge below: its lines begin in the middle of its side. */
  isAtRoot?: boolean
  zoom?: number
}

export interface Curve {
  start: Point
  handles: readonly [Point, Point]
  end: Point
}

/**
 * From the edge under a node to that under its parent, on the sides that they turn to each other. Counted from the left
 * end of the upper side of the node's edge.
 */
export function connect({ offset, height, parentHeight, isAtRoot = false, zoom = 1 }: Connection): Curve {
  const isLeft = offset.x < 0
  const below = isAtRoot ? parentHeight / 2 : parentHeight + lineWidth / 2
  const start = { x: (isLeft ? nodeWidth : 0) * zoom, y: (lineWidth / 2) * zoom }
  const end = { x: ((isLeft ? 0 : nodeWidth) - offset.x) * zoom, y: (below - height - offset.y) * zoom }
  const third = Math.abs(start.x - end.x) / 3
  const way = end.x < 0 ? 1 : -1
  return {
    start,
    handles: [
      { x: start.x - way * third, y: start.y },
      { x: end.x + way * third, y: end.y },
    ],
    end,
  }
}

const write = ({ x, y }: Point) => `${x},${y}`
export const pathOf = ({ start, handles, end }: Curve): string =>
  `M${write(start)} C${write(handles[0])} ${write(handles[1])} ${write(end)}`

interface Overview {
  nodes: MapNodes
  offsets: NodeOffsets
  colors: BranchColors
  folded: ReadonlySet<string>
  /** Of the whole map, in its own units. */
  area: { width: number; height: number }
  /** Of the dot that stands for the root. */
  rootColor: string
}

/** Lines only: what branches where. */
export function drawOverview(
  context: CanvasRenderingContext2D,
  size: { width: number; height: number },
  { nodes, offsets, colors, folded, area, rootColor }: Overview,
): void {
  const middle = { x: size.width / 2, y: size.height / 2 }
  const points = new Map<string, Point>()
  context.clearRect(0, 0, size.width, size.height)
  context.lineWidth = 1.8
  for (const node of nodes.values()) {
    const from = node.parentId === undefined ? middle : points.get(node.parentId)
    if (!from || (node.parentId && folded.has(node.parentId))) continue
    const { x, y } = offsets[node.id] ?? usualOffset
    const to = { x: from.x + (x * size.width) / area.width, y: from.y + (y * size.height) / area.height }
    points.set(node.id, to)
    context.strokeStyle = getBranchColor(node, colors)
    context.beginPath()
    context.moveTo(from.x, from.y)
    context.lineTo(to.x, to.y)
    context.stroke()
  }
  context.fillStyle = rootColor
  context.beginPath()
  context.arc(middle.x, middle.y, 3, 0, 2 * Math.PI)
  context.fill()
}

export const rootSize = { width: nodeWidth, height: minNodeHeightPx }
