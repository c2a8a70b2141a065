/**
 * The nodes of a mind map, whatever they are stored in: where each stands, which are folded away, and which are in
 * sight. Changes nothing and draws nothing.
 */
import { type Observable, ObservableValue, type Point, peek, type Scope } from '#client/core'
import type { NodeOffsets } from '#shared/views/map-nodes'
import {
  doBoxesTouch,
  findSpots,
  type MapNodes,
  minNodeHeightPx,
  type NodeBox,
  type NodeSize,
  nodeWidth,
} from './geometry'

export * from './geometry'

export interface MapSource {
  /** Parents come before their children. */
  nodes$: Observable<MapNodes>
  /** From the parent's corner. */
  offsets$: Observable<NodeOffsets>
  folded$: Observable<ReadonlySet<string>>
}

/** Around what is in sight, in pixels. */
const margin = 100
/** Nodes come and go when this much was scrolled, and not with every pixel. */
const scrollStep = 50

export type Scene = ReturnType<typeof makeScene>

export function makeScene(scope: Scope, { nodes$, offsets$, folded$ }: MapSource) {
  const spots$ = scope.ComputedObservableValue([nodes$, offsets$], findSpots)
  const shown$ = scope.ComputedObservableValue([nodes$, folded$], (nodes, folded) =>
    folded.size ? [...nodes.values()].filter(({ path }) => !path.some(id => folded.has(id))) : [...nodes.values()],
  )
  const reach$ = scope.ComputedObservableValue([shown$, spots$], (shown, spots): NodeSize => {
    let [width, height] = [0, 0]
    for (const { id } of shown) {
      const { x, y } = spots.get(id) as Point
      width = Math.max(width, -x, x + nodeWidth)
      height = Math.max(height, -y, y + nodeWidth)
    }
    return { width, height }
  })
  /** The root and all that is shown around it. */
  const extent$ = scope.ComputedObservableValue([shown$, spots$], (shown, spots): NodeBox => {
    const [from, to]: [Point, Point] = [
      { x: 0, y: 0 },
      { x: 0, y: 0 },
    ]
    for (const { id } of shown) {
      const { x, y } = spots.get(id) as Point
      Object.assign(from, { x: Math.min(from.x, x), y: Math.min(from.y, y) })
      Object.assign(to, { x: Math.max(to.x, x), y: Math.max(to.y, y) })
    }
    return { ...from, width: to.x - from.x + nodeWidth, height: to.y - from.y + minNodeHeightPx }
  })

  /** As they were at full size. */
  const heights = new Map<string, number>()
  const heights$ = ObservableValue<ReadonlyMap<string, number>>(heights)
  /** Those that are out of sight and must not go: somebody types in them, or drags them. */
  const held = new Map<string, number>()
  const held$ = ObservableValue<ReadonlyMap<string, number>>(held)

  return {
    nodes$,
    offsets$,
    folded$,
    spots$,
    shown$,
    reach$,
    extent$,
    heights$: heights$.readOnly(),
    /** Absent for a card that was never drawn. */
    heightOf: (id: string) => heights$.getValue().get(id) ?? minNodeHeightPx,
    setHeight(id: string, height: number): void {
      if (heights.get(id) === height) return
      heights.set(id, height)
      heights$.setValue(heights)
    },
    hold(id: string): () => void {
      const change = (by: 1 | -1) => {
        const count = (held.get(id) ?? 0) + by
        if (count) held.set(id, count)
        else held.delete(id)
        held$.setValue(held)
      }
      change(1)
      return () => change(-1)
    },
    boxOf(id: string): NodeBox | undefined {
      const spot = peek(spots$).get(id)
      return spot && { ...spot, width: nodeWidth, height: peek(heights$).get(id) ?? minNodeHeightPx }
    },
    /** A node is in sight when any of the way from its parent to it is. */
    followSight(sight$: Observable<NodeBox>): Observable<readonly string[]> {
      const around$ = scope.DistinctObservableValue([sight$], ({ x, y, width, height }): NodeBox => {
        const down = (value: number) => Math.floor(value / scrollStep) * scrollStep
        return {
          x: down(x) - margin,
          y: down(y) - margin,
          width: width + 2 * margin + scrollStep,
          height: height + 2 * margin + scrollStep,
        }
      })
      return scope.DistinctObservableValue([shown$, spots$, around$, held$], (shown, spots, around, isHeld) =>
        shown.flatMap(({ id, parentId }) => {
          const spot = spots.get(id) as Point
          const from = (parentId && spots.get(parentId)) || { x: 0, y: 0 }
          const way = {
            x: Math.min(spot.x, from.x),
            y: Math.min(spot.y, from.y),
            width: Math.abs(spot.x - from.x) + nodeWidth,
            height: Math.abs(spot.y - from.y) + nodeWidth,
          }
          return isHeld.has(id) || doBoxesTouch(way, around) ? id : []
        }),
      )
    },
  }
}
