/**
 * The map as a picture, drawn anew from the places of its nodes. Titles are plain text, and the root stands in the
 * middle.
 * Always true: a map that is larger than a picture can be is drawn smaller, never cut or left out.
 */
import type { Point } from '#client/core'
import type { BranchColors, NodeOffsets } from '#shared/views/map-nodes'
import { findSpots, type MapNode, type MapNodes, nodeWidth, usualOffset } from '../map/scene'
import { getBranchColor } from './renderer'

export interface MapImage {
  url: string
  /** 1, or less where the map was too large. */
  scale: number
}

interface DrawnMap {
  /** Only what the filter leaves. */
  nodes: MapNodes
  offsets: NodeOffsets
  colors: BranchColors
  folded: ReadonlySet<string>
  rootTitle: string
  titleOf(node: MapNode): string
}

const minSize = { width: 1500, height: 1000 }
const line = 14
const lineHeight = 16
const edge = 6
/** In pixels. Browsers refuse more, some of them without a word. */
const [maxSidePx, maxAreaPx] = [16_000, 100_000_000]

export function imageSize(nodes: MapNodes, offsets: NodeOffsets): { width: number; height: number; scale: number } {
  let { width, height } = minSize
  for (const { x, y } of findSpots(nodes, offsets).values()) {
    width = Math.max(width, 2 * (Math.abs(x) + 300))
    height = Math.max(height, 2 * (Math.abs(y) + 150))
  }
  const scale = Math.min(1, maxSidePx / width, maxSidePx / height, Math.sqrt(maxAreaPx / (width * height)))
  return { width, height, scale }
}

/** At single spaces. A word that is too long stands alone. */
export function wrapTitle(title: string, width: number, measure: (text: string) => number): string[] {
  const [first = '', ...words] = title.split(/\s/)
  const lines = [first]
  for (const word of words) {
    const longer = `${lines.at(-1)} ${word}`
    if (measure(longer) < width) lines[lines.length - 1] = longer
    else lines.push(word)
  }
  return lines
}

/** Answers nothing where the browser can't make the picture. */
export function drawMapImage(map: DrawnMap): MapImage | undefined {
  const { nodes, offsets, colors, folded } = map
  const { width, height, scale } = imageSize(nodes, offsets)
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const found = canvas.getContext('2d')
  if (!found) return undefined
  const context: CanvasRenderingContext2D = found
  context.scale(scale, scale)
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)

  const measure = (text: string) => context.measureText(text).width
  const write = (lines: readonly string[], { x, y }: Point) => {
    context.fillStyle = '#222'
    for (const [index, text] of lines.entries()) context.fillText(text, x, y + lineHeight * index)
  }

  function drawRoot({ x, y }: Point): void {
    context.font = `bold ${line}px Arial`
    const lines = wrapTitle(map.rootTitle, 180, measure)
    const box = line * lines.length + 20
    context.lineWidth = edge
    context.lineJoin = 'round'
    context.strokeStyle = '#f0f0f0'
    context.fillStyle = 'white'
    context.strokeRect(x - 197, y - box / 2, 194, box - edge)
    context.fillRect(x - 197, y - box / 2, 194, box - edge)
    const first = { x: x - 190, y: y - box / 2 + 18 }
    const [only = ''] = lines
    write(lines, lines.length === 1 ? { x: first.x + (180 - measure(only)) / 2, y: first.y + 1 } : first)
  }

  /** The anchor of a node is the lower right corner of its text with its edge. */
  function drawNode(node: MapNode, { x, y }: Point): void {
    context.font = `${line}px Arial`
    const lines = wrapTitle(map.titleOf(node), 195, measure)
    write(lines, { x: x - 195, y: y - (lineHeight * lines.length + 10) + 16 })
    context.lineWidth = edge
    context.strokeStyle = getBranchColor(node, colors)
    context.beginPath()
    context.moveTo(x, y - edge / 2)
    context.lineTo(x - nodeWidth, y - edge / 2)
    context.stroke()
  }

  function drawBranch(node: MapNode, from: Point, offset: Point): void {
    const isRight = offset.x >= 0
    const start = { x: isRight ? 0 : -nodeWidth, y: -edge / 2 }
    const end = { x: isRight ? offset.x - nodeWidth : offset.x, y: offset.y - edge / 2 }
    const third = Math.abs(start.x - end.x) / 3
    const way = end.x < 0 ? -1 : 1
    context.lineWidth = edge
    context.strokeStyle = getBranchColor(node, colors)
    context.beginPath()
    context.moveTo(from.x + start.x, from.y + start.y)
    context.bezierCurveTo(
      from.x + start.x + way * third,
      from.y + start.y,
      from.x + end.x - way * third,
      from.y + end.y,
      from.x + end.x,
      from.y + end.y,
    )
    context.stroke()
  }

  const middle = { x: width / 2, y: height / 2 }
  drawRoot(middle)
  const top = [...nodes.values()].filter(({ path }) => !path.length)
  const waiting = top.map(node => ({ node, from: middle })).reverse()
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { node, from } = next
    const offset = offsets[node.id] ?? usualOffset
    const at = { x: from.x + offset.x, y: from.y + offset.y }
    drawBranch(node, from, offset)
    drawNode(node, at)
    if (folded.has(node.id)) continue
    for (const id of node.children.toReversed()) {
      const child = nodes.get(id)
      if (child) waiting.push({ node: child, from: at })
    }
  }
  const url = canvas.toDataURL('image/png')
  return url.startsWith('data:image/png') ? { url, scale } : undefined
}
