/** The keys of the mind map: they follow where nodes stand, not their order in the list. */
import { minBy, sortBy } from 'es-toolkit'
import { carryOut, peek, type Scope } from '#client/core'
import type { ListViewContext } from '#client/lists'
import type { NodeOffset, NodeOffsets } from '#shared/views/map-nodes'
import { listenForMapKeys, type MapDirection } from '../map/map-keys'
import { addPoints, type MapNode, type MapNodes, usualOffset } from '../map/scene'
import type { Mindmap } from './mindmap-controller'

interface Selecting {
  nodes: MapNodes
  offsets: NodeOffsets
  /** The one that was selected last. */
  pivot: string | undefined
  direction: MapDirection
}

/** Decides which node an arrow leads to. Reads no observable. */
export function findNext({ nodes, offsets, pivot, direction }: Selecting): MapNode | undefined {
  const offsetOf = ({ id }: MapNode): NodeOffset => offsets[id] ?? usualOffset
  const y = (node: MapNode) => offsetOf(node).y
  const sideOf = (node: MapNode) => Math.sign(offsetOf(node).x)
  const top = [...nodes.values()].filter(({ path }) => !path.length)
  if (pivot === undefined) {
    const isRight = (node: MapNode) => (sideOf(node) > 0 ? 1 : 0)
    const [first] = sortBy(top, [
      node => (direction === 'left' ? isRight(node) : -isRight(node)),
      node => (direction === 'down' ? -y(node) : y(node)),
    ])
    return first
  }
  const node = nodes.get(pivot)
  if (!node) return undefined
  const parent = node.parentId === undefined ? undefined : nodes.get(node.parentId)
  if (direction === 'up' || direction === 'down') {
    const siblings = node.path.length
      ? (parent?.children ?? []).flatMap(id => nodes.get(id) ?? [])
      : top.filter(each => sideOf(each) === sideOf(node))
    const ordered = sortBy(siblings, [each => (direction === 'up' ? y(each) : -y(each))])
    return ordered[ordered.findIndex(({ id }) => id === pivot) - 1]
  }
  const outwards: MapDirection = sideOf(node) > 0 ? 'right' : 'left'
  if (direction === outwards)
    return minBy(
      node.children.flatMap(id => nodes.get(id) ?? []),
      y,
    )
  if (node.path.length) return parent
  return minBy(
    top.filter(each => sideOf(each) !== sideOf(node)),
    y,
  )
}

export function listenForMindmapKeys(scope: Scope, mindmap: Mindmap, context: ListViewContext): void {
  const { nodes$, offsets$, host, positions, isMatch$ } = mindmap
  const { rights, commands, selection } = context
  listenForMapKeys(scope, context, host, {
    findNext: (pivot, direction) => findNext({ nodes: peek(nodes$), offsets: peek(offsets$), pivot, direction }),
    isMatch: ({ entry }) => peek(isMatch$)(entry),
    canMove: () => peek(mindmap.canDrag$),
    move: (id, by) =>
      positions.show({ ...positions.getShown(), [id]: addPoints(peek(offsets$)[id] ?? usualOffset, by) }),
    saveMoves() {
      carryOut(positions.save(positions.getShown()))
      positions.show({})
    },
    fold: (id, direction) => mindmap.setFolded(id, direction === -1),
    remove(nodes) {
      if (!nodes.length || !peek(rights.canArchive$)) return
      const above = peek(nodes$).get(nodes[0]?.parentId ?? '')
      carryOut(commands.archive(nodes.map(({ entry }) => entry)))
      // The keys go on from there.
      if (above) selection.select([above.entry.uuid])
    },
  })
}
