/** What the table editor does to a table. Every row keeps as many cells as the first one has. */
import type { ColumnAlignment, EditedTable } from '#client/core'

export type InsertPosition = 'left' | 'right' | 'above' | 'below' | 'last'

const countColumns = ({ rows }: EditedTable): number => rows[0]?.length ?? 0
const insertedAt = <T>(items: readonly T[], index: number, item: T): T[] => items.toSpliced(index, 0, item)
/** The texts of a table may name fewer columns than it has. */
const alignmentsOf = (table: EditedTable): ColumnAlignment[] =>
  Array.from({ length: countColumns(table) }, (_, index) => table.columnAlignments[index] ?? null)

function addColumn(table: EditedTable, index: number, cellOf: (row: readonly string[]) => string): EditedTable {
  return {
    ...table,
    rows: table.rows.map(row => insertedAt(row, index, cellOf(row))),
    columnAlignments: insertedAt(alignmentsOf(table), index, null),
  }
}

export function insertColumn(table: EditedTable, column: number, position: InsertPosition): EditedTable {
  const index = position === 'right' ? column + 1 : position === 'last' ? countColumns(table) : column
  return addColumn(table, index, () => '')
}
export const duplicateColumn = (table: EditedTable, column: number): EditedTable =>
  addColumn(table, column, row => row[column] ?? '')

/** A table keeps its last column and its last row: without them nothing could be added any more. */
export const deleteColumn = (table: EditedTable, column: number): EditedTable =>
  countColumns(table) < 2
    ? clearColumn(table, column)
    : {
        ...table,
        rows: table.rows.map(row => row.toSpliced(column, 1)),
        columnAlignments: alignmentsOf(table).toSpliced(column, 1),
      }
export const deleteRow = (table: EditedTable, row: number): EditedTable =>
  table.rows.length < 2 ? clearRow(table, row) : { ...table, rows: table.rows.toSpliced(row, 1) }

export function insertRow(table: EditedTable, row: number, position: InsertPosition): EditedTable {
  const index = position === 'below' ? row + 1 : position === 'last' ? table.rows.length : row
  return { ...table, rows: insertedAt(table.rows, index, Array<string>(countColumns(table)).fill('')) }
}
export const duplicateRow = (table: EditedTable, row: number): EditedTable => ({
  ...table,
  rows: insertedAt(table.rows, row, [...(table.rows[row] ?? [])]),
})
export const moveRow = (table: EditedTable, from: number, to: number): EditedTable => {
  const moved = table.rows[from]
  return moved ? { ...table, rows: insertedAt(table.rows.toSpliced(from, 1), to, moved) } : table
}

export const setCell = (table: EditedTable, row: number, column: number, value: string): EditedTable => ({
  ...table,
  rows: table.rows.with(row, (table.rows[row] ?? []).with(column, value)),
})
export const clearRow = (table: EditedTable, row: number): EditedTable => ({
  ...table,
  rows: table.rows.with(
    row,
    (table.rows[row] ?? []).map(() => ''),
  ),
})
export const clearColumn = (table: EditedTable, column: number): EditedTable => ({
  ...table,
  rows: table.rows.map(row => row.with(column, '')),
})
export const alignColumn = (table: EditedTable, column: number, alignment: ColumnAlignment): EditedTable => ({
  ...table,
  columnAlignments: alignmentsOf(table).with(column, alignment),
})
