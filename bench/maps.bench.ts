/** How much longer a mind map takes to lay out when it has twice as many branches. */
import type { ListEntry } from '#contract/entries'
import { layOut } from '../client/viewModi/mindmap/current/placement'
import type { MapNode } from '../client/viewModi/mindmap/map/geometry'
import { type Figure, median } from './measure'

const heights = new Map<string, number>()
/** Cards of different heights, all of them at the top. */
const branches = (count: number): Map<string, MapNode> =>
  new Map(
    Array.from({ length: count }, (_, index) => {
      const id = `branch ${index}`
      heights.set(id, 40 + ((index * 37) % 120))
      return [id, { id, path: [], children: [], entry: { uuid: id, id: index } as ListEntry }]
    }),
  )

/** In milliseconds. Throws where two cards stand too close. */
function place(nodes: Map<string, MapNode>): number {
  const began = performance.now()
  const offsets = layOut({ nodes, offsets: {}, heights })
  const time = performance.now() - began
  for (const x of [-400, 400]) {
    const column = Object.entries(offsets).flatMap(([id, spot]) => (spot.x === x ? { id, y: spot.y } : []))
    const sorted = column.toSorted((one, other) => one.y - other.y)
    for (const [index, { id, y }] of sorted.entries()) {
      const next = sorted[index + 1]
      if (next && next.y - y - (heights.get(id) ?? 0) <= 50) throw new Error(`${id} and ${next.id} are too close`)
    }
  }
  return time
}

export default async function maps(): Promise<Figure[]> {
  const few = branches(1000)
  const many = branches(2000)
  place(many)
  const times = Array.from({ length: 15 }, () => [place(few), place(many)] as const)
  const single = median(times.map(([time]) => time))
  const double = median(times.map(([, time]) => time))
  return [
    { name: 'placement', value: double / single, note: `${double.toFixed(1)} ms against ${single.toFixed(1)} ms` },
  ]
}
