/** The order of things that people drag into place: views, fields, the columns of a board. */
import { sortBy } from 'es-toolkit'
import type { Based } from '#contract/base'
import { type Move, moveInRow } from '../utils/row'

interface Ordered {
  uuid: string
  sortOrder?: number
}

export const bySortOrder = <T extends Ordered>(records: readonly T[]): T[] =>
  sortBy(records, [({ sortOrder }) => sortOrder ?? 0, 'uuid'])

export interface ViewMove extends Based {
  toSortUuid: string
  beforeAnchorUuid: string | null
}

/** The views that the move changes: the moved one alone, unless there is no number left between its neighbours. */
export function moveView<View extends Ordered>(views: readonly View[], move: ViewMove): View[] {
  const before = bySortOrder(views)
  const row = moveInRow(before, move)
  const at = row.findIndex(({ uuid }) => uuid === move.toSortUuid)
  const moved = row[at]
  if (!moved || before[at] === moved) return []
  const behind = row[at + 1]?.sortOrder
  const ahead = row[at - 1]?.sortOrder ?? (behind ?? 0) - 2
  const sortOrder = (ahead + (behind ?? ahead + 2)) / 2
  return ahead < sortOrder && sortOrder < (behind ?? Number.POSITIVE_INFINITY)
    ? [{ ...moved, sortOrder }]
    : row.flatMap((view, number) => (view.sortOrder === number ? [] : { ...view, sortOrder: number }))
}

/** All fields of a list after the move, numbered from 0. */
export const moveElement = <Element extends { id?: number }>(elements: readonly Element[], move: Move) =>
  moveInRow(elements, move).map((element, sortOrder) => ({ ...element, sortOrder }))

/** What is private only its maker sees. */
export const isSeenBy = (
  { isPublic, userId }: { isPublic?: boolean; userId?: number | null },
  user: { id: number } | null | undefined,
): boolean => isPublic !== false || (userId != null && userId === user?.id)

/** The columns of a board after the move. One that was not among them, such as a new category's, joins them. */
export function moveColumn(columns: readonly number[][], move: Move & { toSortId: readonly unknown[] }): number[][] {
  const moved = new Set(move.toSortId)
  const isThere = columns.some(column => column.length === moved.size && column.every(id => moved.has(id)))
  return moveInRow(
    isThere ? columns : [...columns, (move.toSortId as number[]).toSorted((id, other) => id - other)],
    move,
  )
}
