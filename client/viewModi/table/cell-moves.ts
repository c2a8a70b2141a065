/** Where the keys lead from one cell of a table to the next. Pure. */
import type { RowSource } from '#client/ui'
import type { TableViewColumn } from './columns'
import type { TableViewRow } from './rows'

export interface Cell {
  rowKey: string
  columnKey: string
}
export interface Move {
  /** Rows and columns; infinite for the last one that way. */
  down?: number
  along?: number
  /** At the end of a row it goes on in the next one. */
  wraps?: boolean
}

const canHold = (row: TableViewRow | undefined) => row?.type === 'entryRow' || row?.type === 'addEntryRow'

/** The next row that can be selected, that many on; as far as there are any. */
function moveDown(rows: RowSource<TableViewRow>, from: number, distance: number): number {
  const step = Math.sign(distance)
  if (!Number.isFinite(distance)) {
    let index = step > 0 ? rows.length - 1 : 0
    while (index !== from && !canHold(rows.at(index))) index -= step
    return index
  }
  let [last, left] = [from, Math.abs(distance)]
  for (let index = from + step; left > 0 && index >= 0 && index < rows.length; index += step) {
    if (!canHold(rows.at(index))) continue
    last = index
    left--
  }
  return last
}

/** Null where the table has no cells. Without a cell to begin with it is the first one. */
export function moveCell(
  cell: Cell | null,
  { down = 0, along = 0, wraps }: Move,
  rows: RowSource<TableViewRow>,
  columns: readonly TableViewColumn[],
): Cell | null {
  const fields = columns.filter(({ type }) => type === 'elementColumn')
  const rowIndex = cell ? rows.placeOf(cell.rowKey) : -1
  const keyOf = (index: number) => (rows.at(index) as TableViewRow).key
  if (!fields[0] || rows.length === 0) return null
  if (!cell || rowIndex < 0) {
    const first = moveDown(rows, -1, 1)
    return first < 0 ? null : { rowKey: keyOf(first), columnKey: fields[0].key }
  }

  const place = Math.max(
    fields.findIndex(({ key }) => key === cell.columnKey),
    0,
  )
  let [nextRow, nextPlace] = [moveDown(rows, rowIndex, down), place + along]
  if (wraps && !fields[nextPlace]) {
    const below = moveDown(rows, rowIndex, along)
    nextPlace = below === rowIndex ? place : along > 0 ? 0 : fields.length - 1
    nextRow = below
  }
  const column = fields[Math.min(Math.max(nextPlace, 0), fields.length - 1)]
  return { rowKey: keyOf(nextRow), columnKey: (column as TableViewColumn).key }
}
