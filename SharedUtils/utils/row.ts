/**
 * What people drag into an order of their own: lists, folders, views, fields, the columns of boards. A move names one of a
 * row, and the one behind which it is to stand.
 * Always true: who takes a move back leaves where it is what others have moved since.
 */
import { isEqual } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import { noteLeftAlone } from './left-alone'

export interface Move extends Based {
  toSortId?: unknown
  toSortUuid?: unknown
  /** -1: it comes first. */
  beforeAnchorId?: unknown
  /** Null: it comes first. */
  beforeAnchorUuid?: unknown
}

/** Between which two others somebody has put one. Nothing: it was the first, or the last. */
export type Neighbours<T> = readonly [before: T | null | undefined, behind: T | null | undefined]

/** Where its neighbours have changed sides, these were moved, not it. */
export function hasLeftPlace<T>(
  moved: T,
  [before, behind]: Neighbours<T>,
  compare: (one: T, other: T) => number,
): boolean {
  if (before != null && behind != null && compare(before, behind) > 0) return false
  return (before != null && compare(before, moved) > 0) || (behind != null && compare(moved, behind) > 0)
}

/** Columns are named by all that their entries hold, whichever comes first. */
const inOrder = (name: unknown) => (Array.isArray(name) ? name.toSorted((id, other) => id - other) : name)
const movedIn = (move: Move) => inOrder(move.toSortUuid ?? move.toSortId)
const anchorIn = (move: Move) => inOrder('toSortUuid' in move ? move.beforeAnchorUuid : move.beforeAnchorId)
const nameFor = (move: Move) => (item: unknown) =>
  inOrder(Array.isArray(item) ? item : (item as { uuid?: unknown; id?: unknown })['toSortUuid' in move ? 'uuid' : 'id'])
const findIn = (names: readonly unknown[], name: unknown) => names.findIndex(each => isEqual(each, name))

/** `row`: in its order. */
function isMovedByOthers(row: readonly unknown[], move: Move): boolean {
  const { undoes, values } = baseOf<{ place?: Neighbours<unknown> }>(move)
  if (!undoes || !values?.place) return false
  const names = row.map(nameFor(move))
  const [at, before, behind] = [movedIn(move), ...values.place].map(name => findIn(names, name)) as [
    number,
    number,
    number,
  ]
  const placeOf = (found: number) => (found < 0 ? null : found)
  return at < 0 || hasLeftPlace(at, [placeOf(before), placeOf(behind)], (one, other) => one - other)
}

/** The one that a move has not led to its place. Of an anchor that is gone nobody can tell. */
function findLeft<T>(row: readonly T[], move: Move): T | undefined {
  const names = row.map(nameFor(move))
  const at = findIn(names, movedIn(move))
  const anchor = findIn(names, anchorIn(move))
  const isFirst = anchorIn(move) === null || anchorIn(move) === -1
  return (isFirst || anchor >= 0) && anchor !== at - 1 ? row[at] : undefined
}

/** The moved one right behind the anchor; first where there is no such anchor. */
export function moveInRow<T>(row: readonly T[], move: Move): T[] {
  const isNamed = (name: unknown) => (item: T) => isEqual(nameFor(move)(item), name)
  const isMoved = isNamed(movedIn(move))
  if (isEqual(movedIn(move), anchorIn(move))) return [...row]
  if (isMovedByOthers(row, move)) {
    const left = findLeft(row, move)
    if (left) noteLeftAlone((left as { name?: string }).name)
    return [...row]
  }
  const others = row.filter(item => !isMoved(item))
  return others.toSpliced(others.findIndex(isNamed(anchorIn(move))) + 1, 0, ...row.filter(isMoved))
}

export const isInRow = (row: readonly unknown[], move: Move): boolean =>
  findIn(row.map(nameFor(move)), movedIn(move)) >= 0

/** What brings it back to where it stands now. */
export function undoOfMove<Given extends Move>(row: readonly unknown[], move: Given): Given {
  const nameOf = nameFor(move)
  const neighboursIn = (items: readonly unknown[]): Neighbours<unknown> => {
    const names = items.map(nameOf)
    const at = findIn(names, movedIn(move))
    return [names[at - 1] ?? null, names[at + 1] ?? null]
  }
  const [before] = neighboursIn(row)
  const place = neighboursIn(moveInRow(row, move))
  const anchor = 'toSortUuid' in move ? { beforeAnchorUuid: before } : { beforeAnchorId: before ?? -1 }
  return { ...move, ...anchor, base: { undoes: 'step', values: { place } } }
}
