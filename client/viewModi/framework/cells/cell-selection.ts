/**
 * Which cells of a table are selected: one, or several below each other in one column. Where keys lead to is worked out
 * here from rows and columns alone.
 */
import type { RowSource } from '#client/ui'

export interface CellAddress {
  rowKey: string
  columnKey: string
}
/** From the cell with the keyboard to another row of its column. */
export interface CellRange extends CellAddress {
  endKey: string
}

export interface CellLayout<Row = unknown> {
  rows: RowSource<Row>
  /** Entries, the rows that add one, and what can't be selected. */
  kindOf(row: Row): 'entry' | 'add' | 'other'
  groupOf(row: Row): string
  /** Of the fields, in their order. */
  columnKeys: readonly string[]
}

export const oneCell = ({ rowKey, columnKey }: CellAddress): CellRange => ({ rowKey, columnKey, endKey: rowKey })
export const isRange = ({ rowKey, endKey }: CellRange): boolean => rowKey !== endKey

type SelectionStep = 1 | -1
const keyAt = <Row>({ rows }: CellLayout<Row>, index: number): string => rows.keyOf(rows.at(index) as Row)
const isEntry = <Row>({ rows, kindOf }: CellLayout<Row>, index: number): boolean => {
  const row = index < 0 || index >= rows.length ? undefined : rows.at(index)
  return row !== undefined && kindOf(row) === 'entry'
}

/** The nearest entry that way, across the borders of groups; behind the last one the row that adds the next. */
function findEntry<Row>(layout: CellLayout<Row>, from: number, way: SelectionStep): number {
  const { rows, kindOf } = layout
  let add = -1
  for (let index = from + way; index >= 0 && index < rows.length; index += way) {
    const kind = kindOf(rows.at(index) as Row)
    if (kind === 'entry') return index
    if (kind === 'add' && way > 0) add = index
  }
  return add
}
function findLastEntry<Row>(layout: CellLayout<Row>, way: SelectionStep): number {
  const { rows } = layout
  for (let index = way > 0 ? rows.length - 1 : 0; index >= 0 && index < rows.length; index -= way) {
    if (isEntry(layout, index)) return index
  }
  return -1
}

export function firstCell<Row>(layout: CellLayout<Row>): CellRange | null {
  const [columnKey] = layout.columnKeys
  const index = findEntry(layout, -1, 1)
  return columnKey === undefined || index < 0 ? null : oneCell({ rowKey: keyAt(layout, index), columnKey })
}

/** Both ends of the range, the upper one first. Nothing when its cell is gone. */
export function rangeIndexes<Row>({ rows }: CellLayout<Row>, range: CellRange): [number, number] | null {
  const main = rows.placeOf(range.rowKey)
  const end = isRange(range) ? rows.placeOf(range.endKey) : main
  if (main < 0) return null
  return end < 0 ? [main, main] : [Math.min(main, end), Math.max(main, end)]
}
export function keysInRange<Row>(layout: CellLayout<Row>, range: CellRange): string[] {
  const [from, to] = rangeIndexes(layout, range) ?? [0, -1]
  return Array.from({ length: to - from + 1 }, (_, index) => from + index)
    .filter(index => isEntry(layout, index))
    .map(index => keyAt(layout, index))
}

export interface SelectionKey {
  key: string
  shiftKey: boolean
  /** Control, or Command. */
  isCommand: boolean
  isRightToLeft: boolean
}

/**
 * Where the key leads from this cell; the same selection where it leads nowhere. Nothing for keys that select nothing.
 */
export function moveSelection<Row>(
  range: CellRange,
  pressed: SelectionKey,
  layout: CellLayout<Row>,
): CellRange | undefined {
  const { key, isRightToLeft } = pressed
  if (key === 'ArrowDown' || key === 'ArrowUp') return moveRows(range, key === 'ArrowDown' ? 1 : -1, pressed, layout)
  if (key === 'ArrowRight' || key === 'ArrowLeft') {
    const way = (key === 'ArrowRight') === isRightToLeft ? -1 : 1
    return { ...range, columnKey: columnBeside(range.columnKey, way, pressed.isCommand, layout) }
  }
  return key === 'Tab' ? moveAlong(range, pressed.shiftKey ? -1 : 1, layout) : undefined
}

function columnBeside(
  columnKey: string,
  way: SelectionStep,
  isFarthest: boolean,
  { columnKeys }: Pick<CellLayout, 'columnKeys'>,
): string {
  const next = isFarthest ? columnKeys.at(way > 0 ? -1 : 0) : columnKeys[columnKeys.indexOf(columnKey) + way]
  return next ?? columnKey
}

function moveRows<Row>(
  range: CellRange,
  way: SelectionStep,
  { shiftKey, isCommand }: SelectionKey,
  layout: CellLayout<Row>,
): CellRange {
  const { rows, groupOf } = layout
  const { columnKey } = range
  const indexes = rangeIndexes(layout, range)
  if (!indexes) return range
  const main = rows.placeOf(range.rowKey)
  if (!shiftKey) {
    const next = isCommand ? findLastEntry(layout, way) : findEntry(layout, main, way)
    return next < 0 ? oneCell(range) : oneCell({ rowKey: keyAt(layout, next), columnKey })
  }
  // A range never grows across the border of a group.
  const edge = way > 0 ? indexes[1] : indexes[0]
  if (!isEntry(layout, edge + way)) return range
  if (!isCommand) {
    const end = rows.placeOf(range.endKey)
    return { ...range, endKey: keyAt(layout, end + way) }
  }
  const group = groupOf(rows.at(main) as Row)
  let last = main
  while (isEntry(layout, last + way) && groupOf(rows.at(last + way) as Row) === group) last += way
  return { ...range, endKey: keyAt(layout, last) }
}

/** Behind the last field it goes on in the next entry. */
function moveAlong<Row>(range: CellRange, way: SelectionStep, layout: CellLayout<Row>): CellRange {
  const { rows, columnKeys } = layout
  const beside = columnKeys[columnKeys.indexOf(range.columnKey) + way]
  if (beside !== undefined) return { ...range, columnKey: beside }
  let next = findEntry(layout, rows.placeOf(range.rowKey), way)
  if (!isEntry(layout, next)) next = -1
  const columnKey = columnKeys.at(way > 0 ? 0 : -1)
  return next < 0 || columnKey === undefined ? range : oneCell({ rowKey: keyAt(layout, next), columnKey })
}

/** After a text was taken over: right below, where the next text belongs, or else where it was. */
export function cellBelow<Row>(
  { rows, kindOf }: CellLayout<Row>,
  { rowKey, columnKey }: CellAddress,
  way: SelectionStep = 1,
): CellAddress {
  const index = rows.placeOf(rowKey) + way
  const row = index < 0 ? undefined : rows.at(index)
  return row && kindOf(row) !== 'other' ? { rowKey: rows.keyOf(row), columnKey } : { rowKey, columnKey }
}

/** Where the keyboard goes when all of the range goes: to the entry right below or above, or else to the nearest group. */
export function cellBeside<Row>(layout: CellLayout<Row>, range: CellRange): CellAddress | undefined {
  const [from, to] = rangeIndexes(layout, range) ?? [-1, -1]
  if (from < 0) return undefined
  const near = [to + 1, from - 1, findEntry(layout, to, 1), findEntry(layout, from, -1)]
  const index = near.find(each => isEntry(layout, each))
  return index === undefined ? undefined : { rowKey: keyAt(layout, index), columnKey: range.columnKey }
}
