/** Pulling a new node out of one that is there: from its plus to where the new one is to stand. */
import { type ObservableValue, type Point, peek, type Scope } from '#client/core'
import { dragging, scrollAtEdges } from '#client/ui'
import type { NodeOffset } from '#shared/views/map-nodes'
import type { Growth } from './growth'
import { idOfNode } from './node-dragging'
import { minNodeHeightPx, nodeWidth, type Scene } from './scene'
import type { Surface } from './surface'

const addSelector = '.tavrik-mindmap-node__add'

/** A node that is not there yet. */
export interface Sprout {
  parent: string
  offset: NodeOffset
}

interface CreationDrags {
  scene: Scene
  surface: Surface
  growth: Growth
  sprout$: ObservableValue<Sprout | undefined>
}

/** In map units: who lets go before has only pressed. */
const minDistancePx = 50

export const creationDragging = (scope: Scope, { scene, surface, growth, sprout$ }: CreationDrags) =>
  dragging(scope, {
    draggable: addSelector,
    start(drag) {
      const parent = idOfNode(drag.element)
      const from = parent === undefined ? undefined : scene.boxOf(parent)
      if (parent === undefined || !from || drag.by === 'keys') return undefined
      const began = surface.spotUnder(drag.start)
      const isFarEnough = (spot: Point) => Math.hypot(spot.x - began.x, spot.y - began.y) >= minDistancePx
      scrollAtEdges(drag, { within: surface.getElement })
      drag.scope.own(() => sprout$.setValue(undefined))
      return {
        onMove(point) {
          const spot = surface.spotUnder(point)
          const x = spot.x - from.x
          // On the left its far end stands under the pointer.
          const offset = {
            x: Math.round(x < 0 ? x - nodeWidth : x),
            y: Math.round(spot.y - from.y - minNodeHeightPx / 2),
          }
          sprout$.setValue(isFarEnough(spot) ? { parent, offset } : undefined)
        },
        onDrop() {
          const sprout = peek(sprout$)
          if (sprout) growth.start(sprout.parent, 'Tab', sprout.offset)
        },
      }
    },
  })
