/** How deep an entry may land in a tree, worked out from its new neighbours and the pointer alone. */
import type { ListEntry } from '#contract/entries'
import { subentryKeysOf, subentryPathToDepth, writeSegment } from '#shared/entries/subentry-paths'

export interface DepthLimits {
  min: number
  max: number
}

export interface DropNeighbours {
  dragged: ListEntry
  previous: ListEntry | null | undefined
  next: ListEntry | null | undefined
}

/**
 * In levels as they are drawn: `baseDepth` is that of the uppermost one on show. The dragged entry counts as it lay
 * before.
 */
export function depthLimitsBetween(
  element: { uuid: string } | null | undefined,
  baseDepth: number,
  { dragged, previous, next }: DropNeighbours,
): DepthLimits {
  if (!previous || !element) return { min: 0, max: 0 }
  const { path } = subentryKeysOf(element)
  const depthOf = (entry: ListEntry) => subentryPathToDepth(entry[path]) - baseDepth
  const exactly = (depth: number): DepthLimits => ({ min: depth, max: depth })
  const before = depthOf(previous)
  const own = depthOf(dragged)
  const childDepth = before + 1
  if (!next) return { min: 0, max: childDepth }
  const behind = depthOf(next)
  if (own > 0 && own > before && own === behind) return exactly(own)
  if (before === behind) return { min: before, max: childDepth }
  const isFirstChild = next[path] === `${previous[path]}.${writeSegment(1)}`
  if (behind > 0 && isFirstChild) return exactly(behind)
  return { min: behind, max: childDepth }
}

/** Halves are rounded up: half a level forwards adds one, half a level back takes none away. */
export const depthAtPointer = (depth: number, movedBy: number, insetPerLevel: number): number =>
  Math.round(depth + movedBy / insetPerLevel)

/** Where the limits cross, the lower one holds. */
export const limitDepth = (depth: number, { min, max }: DepthLimits): number => Math.max(Math.min(depth, max), min)
