/**
 * Dragging a node of a mind map, with all that hangs on it. The nodes themselves follow the pointer, since their places
 * are what is being changed.
 * Always true: nothing is saved before the drop, and a drag that comes to nothing leaves every node where it was.
 */
import { type ObservableValue, type Point, peek, type Scope, text } from '#client/core'
import { dragging, scrollAtEdges } from '#client/ui'
import type { NodeOffset, NodeOffsets } from '#shared/views/map-nodes'
import { addPoints, doBoxesTouch, findBelow, type MapNodes, type Scene, usualOffset } from './scene'
import type { Surface } from './surface'

export const nodeSelector = '.tavrik-mindmap-view-v2__node'
/** What has a use of its own for a press. */
const ownUse =
  '.tavrik-mindmap-node__tools, [contenteditable]:not([contenteditable="false"]), .tavrik-badge-hover-buttons'

/** By id, for as long as nothing is saved. */
export type MovedNodes = Readonly<Record<string, NodeOffset>>

export interface NodeDrags {
  canDrag(id: string): boolean
  /** Shows the nodes there. */
  show(moved: MovedNodes): void
  /** Whether the root is there to be dropped on besides the nodes. */
  hasRootBox: boolean
  /** Without a target the node is only to stand elsewhere. */
  drop(id: string, moved: MovedNodes, target: string | undefined): unknown
}

interface DraggedMap {
  scene: Scene
  surface: Surface
  drags: NodeDrags
  /** What would take the node. */
  target$: ObservableValue<string | undefined>
}

/** Stands for the root where that is no node. */
export const rootTarget = 'rootNode'
/** In map units, for an arrow key. */
const keyStep = 50

export const idOfNode = (element: Element | null | undefined): string | undefined =>
  element?.closest(nodeSelector)?.getAttribute('node-id') ?? undefined

/** The places of a node that was moved `by` so much. When it crosses its parent, its whole branch turns round. */
export function moveBranch(nodes: MapNodes, offsets: NodeOffsets, id: string, by: Point): MovedNodes {
  const start = offsets[id] ?? usualOffset
  const offset = addPoints(start, by)
  const moved: Record<string, NodeOffset> = { [id]: offset }
  if (offset.x === 0 || Math.sign(offset.x) === Math.sign(start.x)) return moved
  for (const below of findBelow(nodes, id)) {
    const { x, y } = offsets[below] ?? usualOffset
    moved[below] = { x: -x, y }
  }
  return moved
}

export const nodeDragging = (scope: Scope, { scene, surface, drags, target$ }: DraggedMap) => {
  const draggable = (pressed: Element) => {
    const id = pressed.closest(ownUse) ? undefined : idOfNode(pressed)
    return id !== undefined && drags.canDrag(id) ? pressed.closest<HTMLElement>(nodeSelector) : undefined
  }
  return dragging(scope, {
    draggable,
    inProgressClass: 'tavrik-mindmap-view-connected-entries-drag-and-drop-in-progress',
    start(drag) {
      const id = idOfNode(drag.element)
      if (id === undefined) return undefined
      const nodes = peek(scene.nodes$)
      const offsets = peek(scene.offsets$)
      const below = new Set(findBelow(nodes, id))
      const began = surface.spotUnder(drag.start)
      let [moved, way]: [MovedNodes, Point] = [{}, { x: 0, y: 0 }]
      let target: string | undefined
      drag.scope.own(scene.hold(id))
      drag.scope.own(() => target$.setValue(undefined))
      surface.stop()
      scrollAtEdges(drag, { within: surface.getElement })

      function findTarget(): string | undefined {
        const box = scene.boxOf(id as string)
        if (!box) return undefined
        if (drags.hasRootBox && doBoxesTouch(box, { x: 0, y: 0, ...surface.root })) return rootTarget
        const touched = peek(scene.shown$).find(({ id: other }) => {
          const place = other === id || below.has(other) ? undefined : scene.boxOf(other)
          return place && doBoxesTouch(box, place)
        })
        return touched?.id
      }
      function moveBy(by: Point): void {
        way = by
        moved = moveBranch(nodes, offsets, id as string, by)
        drags.show(moved)
        const next = findTarget()
        if (next === target) return
        target = next
        target$.setValue(target)
        const name = target && nodes.get(target)?.entry.displayString
        drag.tell(name ? text('MINDMAP.DROP_ON', { name }) : text('MINDMAP.DROP_HERE'))
      }
      return {
        onMove(point) {
          if (drag.by === 'keys') return
          const spot = surface.spotUnder(point)
          moveBy({ x: Math.round(spot.x - began.x), y: Math.round(spot.y - began.y) })
        },
        onStep({ x, y }) {
          moveBy(addPoints(way, { x: x * keyStep, y: y * keyStep }))
          const box = scene.boxOf(id)
          if (box) surface.reveal(box)
          return undefined
        },
        onDrop: () => (Object.keys(moved).length ? drags.drop(id, moved, target) : undefined),
        settle: () => drags.show({}),
      }
    },
  })
}
