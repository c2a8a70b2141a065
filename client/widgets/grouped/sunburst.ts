/** Where the arcs of a sunburst lie: each level is a ring, and each group lies within the angle of the one around it. */
import { sumBy } from 'es-toolkit'
import type { GroupMeasure, TreeGroup } from './group-tree'

/** Outer radius of the drawing. */
export const sunburstRadius = 300
const minAngle = 0.001
const gap = 1 / 300

export interface Arc {
  group: TreeGroup
  color: string
  path: string
  /** Up to the edge, so that every level can be pointed at. */
  hoverPath: string
}

function arcPath(start: number, end: number, inner: number, outer: number): string {
  // A whole circle has no beginning and no end: two halves draw it.
  const last = Math.min(end, start + 2 * Math.PI - 1e-4)
  const at = (angle: number, radius: number) =>
    `${(radius * Math.sin(angle)).toFixed(2)} ${(-radius * Math.cos(angle)).toFixed(2)}`
  const isLarge = last - start > Math.PI ? 1 : 0
  return `M${at(start, outer)}A${outer} ${outer} 0 ${isLarge} 1 ${at(last, outer)}L${at(last, inner)}A${inner} ${inner} 0 ${isLarge} 0 ${at(start, inner)}Z`
}

/** The levels differ in hue, the groups of one in lightness. */
export const sunburstColor = (group: TreeGroup, siblings: readonly TreeGroup[]): string => {
  const lightness = 40 + siblings.indexOf(group) * Math.round(60 / siblings.length)
  return `hsl(${180 + 20 * group.path.length} 80% ${lightness}%)`
}

export function layOutSunburst(groups: readonly TreeGroup[], measure: GroupMeasure): Arc[] {
  const depthOf = (some: readonly TreeGroup[]): number =>
    some.length ? 1 + Math.max(...some.map(each => depthOf(each.groups))) : 0
  const rings = depthOf(groups) + 1
  const radiusAt = (level: number) => Math.sqrt((level * sunburstRadius ** 2) / rings)
  /** What a group lacks in parts it still has itself. */
  const amountOf = (group: TreeGroup): number => (group.groups.length ? sumBy(group.groups, amountOf) : group[measure])
  const arcs: Arc[] = []
  function place(siblings: readonly TreeGroup[], level: number, start: number, end: number): void {
    const whole = sumBy(siblings, amountOf)
    let from = start
    const inOrder = siblings.toSorted((a, b) => amountOf(b) - amountOf(a))
    for (const group of inOrder) {
      const to = from + (whole > 0 ? (amountOf(group) / whole) * (end - start) : 0)
      if (to - from > minAngle) {
        const inner = radiusAt(level)
        const outer = radiusAt(level + 1) - 1
        const isAlone = to - from > 2 * Math.PI - minAngle
        const hasGap = to - from > 4 * gap && !isAlone
        const [padded, paddedEnd] = hasGap ? [from + gap / 2, to - gap / 2] : [from, to]
        arcs.push({
          group,
          color: sunburstColor(group, siblings),
          path: arcPath(padded, paddedEnd, inner, outer),
          hoverPath: arcPath(from, to, inner, sunburstRadius),
        })
        place(group.groups, level + 1, from, to)
      }
      from = to
    }
  }
  place(groups, 1, 0, 2 * Math.PI)
  return arcs
}
