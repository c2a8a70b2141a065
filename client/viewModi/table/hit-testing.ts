/** Which row and column lie under a point of the page. Points and answers count from the start of a line. */
import { clamp } from 'es-toolkit'
import { peek } from '#client/core'
import type { RowSource, VirtualScrollerLogic } from '#client/ui'
import type { TableViewColumn } from './columns'
import type { TableViewRow } from './rows'

export interface Point {
  x: number
  y: number
}
interface Table {
  scroller: VirtualScrollerLogic
  rows: RowSource<TableViewRow>
  columns: readonly TableViewColumn[]
  headerRowHeight: number
  totalWidthOfFrozenColumns: number
}

/** So far to each side a border can be grabbed. */
export const grabZone = 10

/** Both are null outside of the table. */
export function getRowDataFromPoint({ y }: Point, { scroller, rows, headerRowHeight }: Table) {
  if (y < 0 || y > Math.min(peek(scroller.viewportHeight$), peek(scroller.totalHeightOfRows$))) return null
  const offset = y + (y > headerRowHeight ? peek(scroller.scrollTop$) : 0)
  const rowIndex = clamp(scroller.getRowIndex(offset) ?? rows.length - 1, 0, rows.length - 1)
  const row = rows.at(rowIndex)
  if (!row) return null
  const rowStart = scroller.getOffsetY(rowIndex)
  const cursorPositionInRowY = offset - rowStart
  return {
    rowKey: row.key,
    rowType: row.type,
    rowIndex,
    rowStart,
    rowHeight: row.height,
    cursorPositionInRowY,
    percentageCursorPositionInRow: clamp(cursorPositionInRowY / row.height, 0, 1),
  }
}

export function getColumnDataFromPoint({ x }: Point, { scroller, columns, totalWidthOfFrozenColumns }: Table) {
  if (x < 0 || x > Math.min(peek(scroller.viewportWidth$), peek(scroller.totalWidthOfColumns$))) return null
  // Where all columns stand still, something else scrolls behind their end.
  const end = scroller.getOffsetX(columns.length)
  const isBeside = x >= end && totalWidthOfFrozenColumns === end
  if (isBeside && x > end + grabZone) return null
  const scrolled = x > totalWidthOfFrozenColumns ? peek(scroller.scrollLeft$) : 0
  const offset = isBeside ? end - 1 : x + scrolled
  const columnIndex = clamp(scroller.getColumnIndex(offset) ?? columns.length - 1, 0, columns.length - 1)
  const column = columns[columnIndex]
  if (!column) return null
  const columnStart = scroller.getOffsetX(columnIndex)
  const cursorPositionInColumnX = offset - columnStart
  return {
    columnKey: column.key,
    columnType: column.type,
    columnIndex,
    columnStart,
    columnWidth: column.width,
    cursorPositionInColumnX,
    percentageCursorPositionInColumn: clamp(cursorPositionInColumnX / column.width, 0, 1),
  }
}

/** The column whose far border is within reach. The border at the start of a column is that of the one before. */
export function getColumnIndexWithHoveredBorder(point: Point, table: Table): number | null {
  const data = getColumnDataFromPoint(point, table)
  if (!data) return null
  const { columnIndex, columnWidth, cursorPositionInColumnX } = data
  if (cursorPositionInColumnX <= grabZone) return columnIndex > 0 ? columnIndex - 1 : null
  return cursorPositionInColumnX >= columnWidth - grabZone ? columnIndex : null
}
