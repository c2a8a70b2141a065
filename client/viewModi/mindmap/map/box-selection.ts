/** With Alt held, people draw a box around the nodes that they mean. */
import { listenDuringPress, type ObservableValue, type Point, peek, type Scope, type Stop } from '#client/core'
import { nodeSelector } from './node-dragging'
import { doBoxesTouch, findBelow, type NodeBox, type Scene } from './scene'
import type { Surface } from './surface'

interface BoxSelection {
  scene: Scene
  surface: Surface
  /** In the window, while it is being drawn. */
  box$: ObservableValue<NodeBox | undefined>
  select(ids: readonly string[]): void
}

const boxBetween = (one: Point, other: Point): NodeBox => ({
  x: Math.min(one.x, other.x),
  y: Math.min(one.y, other.y),
  width: Math.abs(one.x - other.x),
  height: Math.abs(one.y - other.y),
})

export const boxSelecting =
  (scope: Scope, { scene, surface, box$, select }: BoxSelection) =>
  (element: HTMLElement): Stop => {
    /** What a closed branch hides is meant, too. */
    function findWithin(around: NodeBox): string[] {
      const folded = peek(scene.folded$)
      return peek(scene.shown$).flatMap(({ id }) => {
        const box = scene.boxOf(id)
        if (!box || !doBoxesTouch(box, around)) return []
        return folded.has(id) ? [id, ...findBelow(peek(scene.nodes$), id)] : id
      })
    }
    function press(event: MouseEvent): void {
      if (!event.altKey || event.button !== 0 || (event.target as Element).closest(`${nodeSelector}, button`)) return
      event.preventDefault()
      event.stopPropagation()
      const start = { x: event.clientX, y: event.clientY }
      const began = surface.spotUnder(start)
      const drag = scope.child('box')
      drag.own(() => box$.setValue(undefined))
      const draw = ({ clientX: x, clientY: y }: MouseEvent) => {
        box$.setValue(boxBetween(start, { x, y }))
        select(findWithin(boxBetween(began, surface.spotUnder({ x, y }))))
      }
      listenDuringPress<MouseEvent>(drag, document, 'mousemove', draw)
      listenDuringPress<MouseEvent>(drag, document, 'mouseup', release => {
        draw(release)
        drag.end()
      })
    }
    // Before the ground itself is held and moved.
    return scope.listen(element, 'mousedown', press, { capture: true })
  }
