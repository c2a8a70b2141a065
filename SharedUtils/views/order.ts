/** The order of things that people drag into place: views, fields, the columns of a board. */
import { isEqual, sortBy } from 'es-toolkit'

interface Ordered {
  uuid: string
  sortOrder?: number
}

export const bySortOrder = <T extends Ordered>(records: readonly T[]): T[] =>
  sortBy(records, [({ sortOrder }) => sortOrder ?? 0, 'uuid'])

/** The moved one right behind the anchor; first where there is no such anchor. */
export function moveBehind<T>(items: readonly T[], isMoved: (item: T) => boolean, isAnchor: (item: T) => boolean): T[] {
  const others = items.filter(item => !isMoved(item))
  return others.toSpliced(others.findIndex(isAnchor) + 1, 0, ...items.filter(isMoved))
}

export interface ViewMove {
  toSortUuid: string
  beforeAnchorUuid: string | null
}

/** These views after the move, numbered from 0. */
export const moveView = <View extends Ordered>(
  views: readonly View[],
  { toSortUuid, beforeAnchorUuid }: ViewMove,
): View[] =>
  moveBehind(
    bySortOrder(views),
    ({ uuid }) => uuid === toSortUuid,
    ({ uuid }) => uuid === beforeAnchorUuid,
  ).map((view, sortOrder) => ({ ...view, sortOrder }))

/** The move that brings a view back to where it stands now. */
export function findMoveBack(views: readonly Ordered[], toSortUuid: string): ViewMove {
  const ordered = bySortOrder(views)
  return {
    toSortUuid,
    beforeAnchorUuid: ordered[ordered.findIndex(({ uuid }) => uuid === toSortUuid) - 1]?.uuid ?? null,
  }
}

/** All fields of a list after the move, numbered from 0. */
export const moveElement = <Element extends { id?: number }>(
  elements: readonly Element[],
  move: { toSortId: number; beforeAnchorId: number },
) =>
  moveBehind(
    elements,
    ({ id }) => id === move.toSortId,
    ({ id }) => id === move.beforeAnchorId,
  ).map((element, sortOrder) => ({ ...element, sortOrder }))

/** What is private only its maker sees. */
export const isSeenBy = (
  { isPublic, userId }: { isPublic?: boolean; userId?: number | null },
  user: { id: number } | null | undefined,
): boolean => isPublic !== false || (userId != null && userId === user?.id)

/** The columns of a board after the move. One that was not among them, such as a new category's, joins them. */
export function moveColumn(
  columns: readonly number[][],
  move: { toSortId: readonly unknown[]; beforeAnchorId: readonly unknown[] | number },
): number[][] {
  const inOrder = (ids: readonly unknown[]) => (ids as number[]).toSorted((id, other) => id - other)
  const is = (meant: readonly unknown[] | number) => (column: number[]) =>
    typeof meant !== 'number' && isEqual(inOrder(meant), inOrder(column))
  return moveBehind(
    columns.some(is(move.toSortId)) ? columns : [...columns, inOrder(move.toSortId)],
    is(move.toSortId),
    is(move.beforeAnchorId),
  )
}
