/**
 * Tables of a document. Cells name the columns that they cover, and columns stand in the order of their names. So everybody has the
 * same table when several add and remove rows and columns at once: a row may lack a cell then, or have one of a column that is gone.
 */
import * as Y from 'yjs'
import { spend } from '../utils/effort'

/** What tables note for themselves begins with it. */
export const tableKey = '#table'
export const columnsKey = `${tableKey} columns`
const goneKey = `${tableKey} without `

export interface GridCell {
  /** A row that lacks this one has none. */
  element: Y.XmlElement | null
  /** The numbers of the columns that it covers. */
  from: number
  to: number
  rowspan: number
}
export interface Grid {
  /** Their names. */
  columns: string[]
  rows: GridCell[][]
  /** Nobody sees them. */
  hidden: Y.XmlElement[]
}

const elementsOf = (element: Y.XmlElement) => element.toArray() as Y.XmlElement[]
const numberIn = (cell: Y.XmlElement, name: string) => Number(cell.getAttribute(name) ?? 1)
const hasWords = (cell: Y.XmlElement) => (cell.get(0) as Y.XmlText).length > 1

/** Of the columns with which a table begins: the same for everybody. */
export const firstNames = (count: number, from = 0): string[] =>
  Array.from({ length: count }, (_, index) => String(from + index + 1).padStart(4, '0'))
/** Names are the digits of a fraction. `ending`: nobody else has it. */
export function nameBetween(before = '', after: string | undefined, ending: string): string {
  for (let name = ''; ; ) {
    const low = Number(before[name.length] ?? 0)
    const high = after?.startsWith(name) ? Number(after[name.length] ?? 0) : 10
    if (high - low > 1) return `${name}${(low + high) >> 1}${ending}`
    name += low
  }
}
export const noteGone = (table: Y.XmlElement, column: string): void =>
  table.setAttribute(goneKey + column, true as never)

function nameColumns(rows: readonly Y.XmlElement[][]): Map<Y.XmlElement, string[]> {
  const names = new Map<Y.XmlElement, string[]>()
  /** Of each column the first row that no cell above covers. */
  const free: number[] = []
  for (const [index, cells] of rows.entries()) {
    let at = 0
    for (const cell of cells) {
      while ((free[at] ?? 0) > index) at++
      const width = numberIn(cell, 'colspan')
      spend(width)
      names.set(cell, (cell.getAttribute(columnsKey) as string | undefined)?.split(' ') ?? firstNames(width, at))
      for (const end = at + width; at < end; at++) free[at] = index + numberIn(cell, 'rowspan')
    }
  }
  return names
}

const parts: ReadonlySet<string> = new Set(['table', 'tableRow', 'tableCell'])
const grids = new WeakMap<Y.XmlElement, { grid: Grid | null }>()
/** Each keystroke in a table asks for it several times. It stays the same until rows, cells or what these cover change. */
export function gridOf(table: Y.XmlElement): Grid {
  // The library tells nobody of what changes in one that is gone.
  if (table._item?.deleted) return readGrid(table)
  const known = grids.get(table) ?? { grid: null }
  if (!grids.has(table)) {
    grids.set(table, known)
    table.observeDeep(events => {
      if (events.some(({ target }) => target instanceof Y.XmlElement && parts.has(target.nodeName))) known.grid = null
    })
  }
  known.grid ??= readGrid(table)
  return known.grid
}
function readGrid(table: Y.XmlElement): Grid {
  const elements = elementsOf(table).map(elementsOf)
  const names = nameColumns(elements)
  const columns = [...new Set([...names.values()].flat())].filter(name => !table.getAttribute(goneKey + name)).sort()
  const numbers = new Map(columns.map((name, number) => [name, number]))
  const hidden: Y.XmlElement[] = []
  const present = elements.map(row => {
    const cells: GridCell[] = []
    for (const element of row) {
      const covered = (names.get(element) as string[]).flatMap(name => numbers.get(name) ?? [])
      const [from, to] = [covered[0], covered.at(-1)]
      const other = from === undefined ? undefined : cells[from]?.element
      if (from === undefined || to === undefined || (other && (hasWords(other) || !hasWords(element))))
        hidden.push(element)
      else {
        if (other) hidden.push(other)
        cells[from] = { element, from, to, rowspan: numberIn(element, 'rowspan') }
      }
    }
    return cells
  })
  const covered = elements.map(() => new Set<number>())
  const isFree = (row: number, column: number) => !present[row]?.[column] && !covered[row]?.has(column)
  const rows = present.map((cells, row) => {
    spend(columns.length)
    return columns.flatMap((_, from) => {
      if (covered[row]?.has(from)) return []
      const cell = cells[from] ?? { element: null, from, to: from, rowspan: 1 }
      let to = from
      while (to < cell.to && isFree(row, to + 1)) to++
      const all = Array.from({ length: to - from + 1 }, (_, index) => from + index)
      let end = row + 1
      while (end < Math.min(row + cell.rowspan, elements.length) && all.every(column => isFree(end, column))) end++
      for (const below of covered.slice(row, end)) for (const column of all) below.add(column)
      return { ...cell, to, rowspan: end - row }
    })
  })
  return { columns, rows, hidden }
}

/** Behind this one: whoever writes in a cell that somebody else removes goes on in the one before. */
export function addCell(row: Y.XmlElement, before: Y.XmlElement | null): Y.XmlElement {
  const cell = new Y.XmlElement('tableCell')
  cell.insert(0, [new Y.XmlText()])
  row.insertAfter(before, [cell])
  return cell
}
/** In which rows or cells have come or gone. */
export function findChangedTables({ changed }: Y.Transaction): Set<Y.XmlElement> {
  const tables = new Set<Y.XmlElement>()
  for (const type of changed.keys()) {
    const table = type instanceof Y.XmlElement && type.nodeName === 'tableRow' ? type.parent : type
    if (table instanceof Y.XmlElement && table.nodeName === 'table' && !table._item?.deleted) tables.add(table)
  }
  return tables
}
/** Writes the cells that are missing, and takes away what nobody sees. Answers whether there was any. */
export function tidyTable(change: Y.Transaction, table: Y.XmlElement): boolean {
  const { columns, rows, hidden } = readGrid(table)
  let hasChanged = hidden.length > 0
  for (const [index, cells] of rows.entries()) {
    let before: Y.XmlElement | null = null
    for (const { element, from } of cells) {
      before = element ?? addCell(table.get(index) as Y.XmlElement, before)
      if (element) continue
      before.setAttribute(columnsKey, columns[from] as string)
      hasChanged = true
    }
  }
  for (const cell of hidden) cell._item?.delete(change)
  return hasChanged
}
