/** `tableExtensionUtils`: cells, rows and columns of the table that stands closest around the selection. */
import type { Node } from '@tiptap/pm/model'
import type { Selection, Transaction } from '@tiptap/pm/state'
import { CellSelection, TableMap } from '@tiptap/pm/tables'

export interface DocumentCell {
  /** Just before the cell. */
  pos: number
  /** Where its content begins. */
  start: number
  node: Node
}
interface OpenTable {
  map: TableMap
  /** Where its content begins. */
  start: number
  node: Node
}

function findTable({ $from }: Selection): OpenTable | undefined {
  for (let depth = $from.depth; depth > 0; depth--) {
    const node = $from.node(depth)
    if (node.type.spec.tableRole === 'table') return { node, map: TableMap.get(node), start: $from.start(depth) }
  }
  return undefined
}

const cellsAt = ({ map, start, node }: OpenTable, rect: Parameters<TableMap['cellsInRect']>[0]): DocumentCell[] =>
  map.cellsInRect(rect).flatMap(offset => {
    const cell = node.nodeAt(offset)
    return cell ? { pos: start + offset, start: start + offset + 1, node: cell } : []
  })
const rowRect = ({ map }: OpenTable, index: number) => ({ left: 0, right: map.width, top: index, bottom: index + 1 })
const columnRect = ({ map }: OpenTable, index: number) => ({
  left: index,
  right: index + 1,
  top: 0,
  bottom: map.height,
})
const isWithin = (index: number, count: number) => index >= 0 && index < count

const cellsOf =
  (rectOf: typeof rowRect, countOf: (map: TableMap) => number) =>
  (indexes: number | readonly number[]) =>
  (selection: Selection): DocumentCell[] | null => {
    const table = findTable(selection)
    if (!table) return null
    return [indexes]
      .flat()
      .filter(index => isWithin(index, countOf(table.map)))
      .flatMap(index => cellsAt(table, rectOf(table, index)))
  }
const heightOf = ({ height }: TableMap) => height
const widthOf = ({ width }: TableMap) => width

export const getCellsInRow = cellsOf(rowRect, heightOf)
export const getCellsInColumn = cellsOf(columnRect, widthOf)

function coversAll(selection: Selection, cells: readonly DocumentCell[] | null): boolean {
  if (!(selection instanceof CellSelection) || !cells?.length) return false
  const selected = new Set<number>()
  selection.forEachCell((_, position) => selected.add(position))
  return cells.every(({ pos }) => selected.has(pos))
}
export const isRowSelected = (index: number) => (selection: Selection) =>
  coversAll(selection, getCellsInRow(index)(selection))
export const isColumnSelected = (index: number) => (selection: Selection) =>
  coversAll(selection, getCellsInColumn(index)(selection))

function select(transaction: Transaction, cells: readonly DocumentCell[] | null): Transaction {
  const first = cells?.[0]
  const last = cells?.at(-1)
  return first && last
    ? transaction.setSelection(CellSelection.create(transaction.doc, last.pos, first.pos))
    : transaction
}
export const selectRow = (index: number) => (transaction: Transaction) =>
  select(transaction, getCellsInRow(index)(transaction.selection))
export const selectColumn = (index: number) => (transaction: Transaction) =>
  select(transaction, getCellsInColumn(index)(transaction.selection))
