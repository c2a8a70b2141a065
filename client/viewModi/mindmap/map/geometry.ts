/** What a mind map is made of, and where its nodes stand. Knows nothing of the page. */
import type { Point } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { NodeOffset, NodeOffsets } from '#shared/views/map-nodes'

export interface NodeSize {
  width: number
  height: number
}
export interface NodeBox extends Point, NodeSize {}

export interface MapNode {
  id: string
  entry: ListEntry
  /** Absent at the top, and where the user does not see the parent. */
  parentId?: string | undefined
  /** All that lie above it, the uppermost first. Some of them may be out of the user's sight. */
  path: readonly string[]
  children: readonly string[]
}
export type MapNodes = ReadonlyMap<string, MapNode>

/** Of cards, in pixels at full size. */
export const nodeWidth = 200
/** What a card with one line takes. */
export const minNodeHeightPx = 40
export const usualOffset: NodeOffset = { x: 400, y: 100 }

export const addPoints = (one: Point, other: Point): Point => ({ x: one.x + other.x, y: one.y + other.y })

/** From the root's corner, through all that lie between. */
export function spotOf({ id, path }: Pick<MapNode, 'id' | 'path'>, offsets: NodeOffsets): Point {
  let spot = { x: 0, y: 0 }
  for (const each of [...path, id]) spot = addPoints(spot, offsets[each] ?? usualOffset)
  return spot
}

export function findSpots(nodes: MapNodes, offsets: NodeOffsets): ReadonlyMap<string, Point> {
  const spots = new Map<string, Point>()
  for (const node of nodes.values()) {
    const above = node.parentId === undefined ? undefined : spots.get(node.parentId)
    spots.set(node.id, above ? addPoints(above, offsets[node.id] ?? usualOffset) : spotOf(node, offsets))
  }
  return spots
}

/** Every node below this one. */
export function findBelow(nodes: MapNodes, id: string): string[] {
  const found: string[] = []
  const waiting = [...(nodes.get(id)?.children ?? [])]
  for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
    const node = nodes.get(next)
    if (!node) continue
    found.push(next)
    waiting.push(...node.children)
  }
  return found
}

export const doBoxesTouch = (one: NodeBox, other: NodeBox): boolean =>
  one.x <= other.x + other.width &&
  other.x <= one.x + one.width &&
  one.y <= other.y + other.height &&
  other.y <= one.y + one.height
