/** Where arrows lead in the former map: through columns, of which the root's is the first. Reads no observable. */
import { minBy } from 'es-toolkit'
import type { NodeOffsets } from '#shared/views/map-nodes'
import type { MapDirection } from '../map/map-keys'
import { findSpots, type MapNode, type MapNodes } from '../map/scene'

interface Selecting {
  nodes: MapNodes
  offsets: NodeOffsets
  folded: ReadonlySet<string>
  pivot: string | undefined
  direction: MapDirection
  /** By column: the node that was last selected there. */
  visited: ReadonlyMap<number, string>
}

/** To the right of the parent it is one more, to the left one less. */
export function findColumns(nodes: MapNodes, offsets: NodeOffsets): ReadonlyMap<string, number> {
  const columns = new Map<string, number>()
  for (const { id, parentId } of nodes.values())
    columns.set(id, parentId === undefined ? 0 : (columns.get(parentId) ?? 0) + Math.sign(offsets[id]?.x ?? 0))
  return columns
}

export function findNextInColumns(given: Selecting): MapNode | undefined {
  const { nodes, offsets, folded, pivot, direction, visited } = given
  const all = [...nodes.values()]
  const from = pivot === undefined ? undefined : nodes.get(pivot)
  if (!from) return all[0]
  const columns = findColumns(nodes, offsets)
  const spots = findSpots(nodes, offsets)
  const yOf = ({ id }: MapNode) => spots.get(id)?.y ?? 0
  const step = direction === 'left' || direction === 'up' ? -1 : 1
  const own = columns.get(from.id) ?? 0
  const isUpright = direction === 'up' || direction === 'down'
  const column = isUpright ? own : own + step
  const there = all.filter(({ id, path }) => columns.get(id) === column && !path.some(each => folded.has(each)))
  if (isUpright)
    return minBy(
      there.filter(node => (yOf(node) - yOf(from)) * step > 0),
      node => (yOf(node) - yOf(from)) * step,
    )
  const related = there.filter(({ id, parentId }) => id === from.parentId || parentId === from.id)
  return related.find(({ id }) => id === visited.get(column)) ?? minBy(related, node => Math.abs(yOf(node) - yOf(from)))
}
