/**
 * Finds free places for nodes that have none. Reads no observable, store or clock.
 * Always true: a node gets the first of a fixed row of places, away from its parent, that no other node is near. An
 * index finds the neighbours, and a place that was too close stays so for the next child of the same parent: else a map
 * of thousands would take minutes.
 */
import { range, sortBy } from 'es-toolkit'
import type { Point } from '#client/core'
import type { NodeOffset, NodeOffsets } from '#shared/views/map-nodes'
import { addPoints, findBelow, type MapNode, type MapNodes, minNodeHeightPx, nodeWidth, spotOf } from '../map/geometry'

interface Layout {
  nodes: MapNodes
  /** What stands already, and is to be avoided. */
  offsets: NodeOffsets
  /** By id. A card that was never drawn counts as one line. */
  heights: ReadonlyMap<string, number>
}

/** In map units: nearer than this is too close. */
const gap = 50
const stepX = 400
const stepY = 100

/** The places that a child is offered, from its parent's corner. */
export function candidateAt(index: number, parentOffset: NodeOffset | undefined): NodeOffset {
  const isLeft = parentOffset ? parentOffset.x < 0 : index % 3 === 0 || index % 4 === 0
  const far = stepY * (Math.floor(index / 4) + 1)
  return { x: isLeft ? -stepX : stepX, y: index % 2 ? far : -far }
}

/** Around the other children of a parent, the nearest first: in a map that is full, the next free place lies far away. */
const placesBeside: readonly Point[] = sortBy(
  range(-200, 201, 20).flatMap(y => [0, nodeWidth + gap].map(x => ({ x, y }))),
  [({ x, y }) => x * 0.4 + Math.abs(y)],
)
/** In map units: there, cards may stand closer than where a whole map is laid out. */
const gapBeside = 15

interface PositionedNode {
  spot: Point
  height: number
}
/** In map units. As wide as two nodes that are too close can lie apart, and as high as most cards. */
const [cellWidth, cellHeight] = [nodeWidth + gap, 100]

function makeNeighbourhood() {
  const cells = new Map<string, Set<PositionedNode>>()
  const placed = new Map<string, PositionedNode>()
  const cellsOf = ({ spot: { x, y }, height }: PositionedNode) => {
    const names: string[] = []
    const column = Math.floor(x / cellWidth)
    for (let row = Math.floor(y / cellHeight); row <= Math.floor((y + height) / cellHeight); row++)
      names.push(`${column} ${row}`)
    return names
  }
  function remove(id: string): void {
    const node = placed.get(id)
    placed.delete(id)
    if (node) for (const name of cellsOf(node)) cells.get(name)?.delete(node)
  }
  return {
    remove,
    put(id: string, node: PositionedNode): void {
      remove(id)
      placed.set(id, node)
      for (const name of cellsOf(node)) {
        const cell = cells.get(name) ?? new Set()
        cells.set(name, cell.add(node))
      }
    },
    /** Whether any node is at most the gap away, on both axes. */
    isNear({ spot: { x, y }, height }: PositionedNode, gap: number): boolean {
      const top = y - gap
      const bottom = y + height + gap
      const left = x - nodeWidth - gap
      const right = x + nodeWidth + gap
      for (let column = Math.floor(left / cellWidth); column <= Math.floor(right / cellWidth); column++) {
        for (let row = Math.floor(top / cellHeight); row <= Math.floor(bottom / cellHeight); row++) {
          for (const other of cells.get(`${column} ${row}`) ?? []) {
            const { spot } = other
            if (spot.x >= left && spot.x <= right && spot.y <= bottom && spot.y + other.height >= top) return true
          }
        }
      }
      return false
    },
  }
}

export interface Placer {
  /** What stands now, with all that was placed. */
  offsets: Readonly<Record<string, NodeOffset>>
  place(node: MapNode): NodeOffset
  /** Among the children that its parent has already, if there is room. */
  placeBeside(node: MapNode): NodeOffset | undefined
}

export function makePlacer({ nodes, offsets: given, heights }: Layout): Placer {
  const offsets: Record<string, NodeOffset> = { ...given }
  const neighbourhood = makeNeighbourhood()
  const heightOf = (id: string) => heights.get(id) ?? minNodeHeightPx
  const enter = (node: MapNode) =>
    offsets[node.id] && neighbourhood.put(node.id, { spot: spotOf(node, offsets), height: heightOf(node.id) })
  for (const node of nodes.values()) enter(node)
  /** By parent and height: all places before this one are taken, for nodes of this height and for higher ones. */
  const taken = new Map<string, Map<number, number>>()
  function findStart(parentId: string, height: number): number {
    let start = 0
    for (const [other, index] of taken.get(parentId) ?? []) if (other <= height) start = Math.max(start, index)
    return start
  }

  return {
    offsets,
    placeBeside(node) {
      const parent = nodes.get(node.path.at(-1) ?? '')
      const siblings = parent?.children.flatMap(id => (id !== node.id && offsets[id]) || []) ?? []
      const [first] = siblings
      if (!parent || !first) return undefined
      const from = spotOf(parent, offsets)
      const isFree = (offset: NodeOffset) =>
        !neighbourhood.isNear({ spot: addPoints(from, offset), height: heightOf(node.id) }, gapBeside)
      const found = placesBeside.map(({ x, y }) => ({ x: first.x + Math.sign(first.x) * x, y })).find(isFree)
      if (found) offsets[node.id] = found
      return found
    },
    place(node) {
      const { id, path, parentId = '' } = node
      const parentSpot = path.length
        ? spotOf({ id: path.at(-1) as string, path: path.slice(0, -1) }, offsets)
        : undefined
      const height = heightOf(id)
      neighbourhood.remove(id)
      for (let index = findStart(parentId, height); ; index++) {
        const offset = candidateAt(index, path.length ? (offsets[path.at(-1) as string] ?? usualSide) : undefined)
        if (neighbourhood.isNear({ spot: addPoints(parentSpot ?? { x: 0, y: 0 }, offset), height }, gap)) continue
        taken.set(parentId, (taken.get(parentId) ?? new Map()).set(height, index))
        offsets[id] = offset
        enter(node)
        // What hangs on it came along, and leaves room behind.
        const below = findBelow(nodes, id).filter(each => offsets[each])
        for (const each of below) enter(nodes.get(each) as MapNode)
        if (below.length) taken.clear()
        return offset
      }
    },
  }
}
const usualSide: NodeOffset = { x: 0, y: 0 }

/** Offline, an entry has no number yet: it comes after those that have. */
const byAge = (one: MapNode, other: MapNode) =>
  (one.entry.id ?? Number.POSITIVE_INFINITY) - (other.entry.id ?? Number.POSITIVE_INFINITY) || 0

/**
 * Lays out all that hangs on a node, or the whole map. Only nodes that are placed by the same call are avoided. Answers
 * with their places.
 */
export function layOut({ nodes, offsets, heights }: Layout, from?: string): NodeOffsets {
  const fixed = from && offsets[from] ? { [from]: offsets[from] } : {}
  const placer = makePlacer({ nodes, offsets: fixed, heights })
  const childrenOf = (id: string | undefined) => {
    const ids = id === undefined ? [...nodes.values()].filter(({ path }) => !path.length) : nodes.get(id)?.children
    return (ids ?? []).flatMap(each => (typeof each === 'string' ? (nodes.get(each) ?? []) : each)).sort(byAge)
  }
  const waiting = [from]
  while (waiting.length) {
    const children = childrenOf(waiting.pop())
    for (const child of children) placer.place(child)
    waiting.push(...children.map(({ id }) => id).reverse())
  }
  return placer.offsets
}

/** Places for the nodes that have none, the oldest first. */
export function placeMissing(layout: Layout): Record<string, NodeOffset> {
  const missing = [...layout.nodes.values()].filter(({ id }) => !layout.offsets[id]).sort(byAge)
  if (!missing.length) return {}
  const placer = makePlacer(layout)
  const isOne = missing.length === 1
  return Object.fromEntries(missing.map(node => [node.id, (isOne && placer.placeBeside(node)) || placer.place(node)]))
}
