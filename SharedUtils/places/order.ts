/** Where lists and workspaces stand after a move. Store and server both ask here, and write what comes back. */
import { type Move, moveInRow } from '../utils/row'

interface OrderedPlace {
  id: number
  sortOrder?: number
}

/** By their numbers; of two with the same the older one first. */
export const inOrder = <T extends OrderedPlace>(places: readonly T[]): T[] =>
  places.toSorted((a, b) => (a.sortOrder ?? Number.MAX_VALUE) - (b.sortOrder ?? Number.MAX_VALUE) || a.id - b.id)

/** The number of one that joins these as the last. */
export const sortOrderBehind = (places: readonly OrderedPlace[]): number =>
  Math.floor(Math.max(0, ...places.map(({ sortOrder }) => sortOrder ?? 0))) + 1

/** The anchor that puts one back where it stands among these. */
export function anchorOf(places: readonly OrderedPlace[], id: number): number {
  const ordered = inOrder(places)
  return ordered[ordered.findIndex(place => place.id === id) - 1]?.id ?? -1
}

/** All of them with new numbers, one directly behind the anchor, or first where none is the anchor. */
export const withMoved = <T extends OrderedPlace>(
  places: readonly T[],
  move: Move,
  firstNumber = 1,
): (T & { sortOrder: number })[] =>
  moveInRow(inOrder(places), move).map((place, index) => ({ ...place, sortOrder: firstNumber + index }))

/** The lists of a workspace when this one has come there. Without an anchor it is the last, or stays where it was. */
export function withArrivedList<T extends OrderedPlace & { workspaceId: number }>(
  lists: readonly T[],
  list: T,
  workspaceId: number,
  beforeAnchorId?: number,
): T[] {
  const isThere = list.workspaceId === workspaceId
  const all = isThere
    ? inOrder(lists)
    : [...inOrder(lists), { ...list, workspaceId, sortOrder: sortOrderBehind(lists) }]
  return beforeAnchorId === undefined ? all : withMoved(all, { toSortId: list.id, beforeAnchorId })
}

/** A person's order of the workspaces at the top, with this one behind the anchor. */
export function withTopWorkspace(sortedIds: readonly number[] | undefined, id: number, beforeAnchorId = -1): number[] {
  const others = (sortedIds ?? []).filter(other => other !== id)
  return others.toSpliced(others.indexOf(beforeAnchorId) + 1, 0, id)
}
