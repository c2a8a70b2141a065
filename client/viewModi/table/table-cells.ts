/**
 * The cells of a table at the keyboard: which of them are selected, what a key does there, and where texts are typed.
 */
import { type CellContext, type EditorPlace, fieldViewOf, makeCellTyping } from '#client/controls'
import {
  batch,
  carryOut,
  getEntryDisplayString,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  type Stop,
  text,
} from '#client/core'
import { nameInSentence, type OpenEntries } from '#client/lists'
import { holdTypingForNextDialog, type VirtualScrollerLogic } from '#client/ui'
import {
  type CellAddress,
  type CellLayout,
  type CellRange,
  cellBelow,
  cellBeside,
  firstCell,
  isRange,
  keysInRange,
  moveSelection,
  oneCell,
  rangeIndexes,
} from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import type { TableContext } from './beside'
import type { TableViewColumn } from './columns'
import type { NewEntries } from './new-entries'
import type { TableRows, TableViewRow } from './rows'

export interface TableCellsInputs {
  context: TableContext
  entries: OpenEntries
  newEntries: NewEntries
  cellContext$: Observable<CellContext>
  rows$: Observable<TableRows>
  columns$: Observable<readonly TableViewColumn[]>
  frozenColumnCount$: Observable<number>
  scroller: VirtualScrollerLogic
  getTable(): HTMLElement | null
  /** Whether the key was for the branch of this entry. */
  toggleBranch(entryUuid: string): boolean
}

/** Rows, with Page Up and Page Down. */
const page = 12
/** The arrows that lead to where this key does. With Control, Home and End lead to the first and last of all cells. */
function arrowsTo(key: string, isCommand: boolean): string[] {
  if (key === 'PageDown' || key === 'PageUp') return Array(page).fill(key === 'PageDown' ? 'ArrowDown' : 'ArrowUp')
  if (key !== 'Home' && key !== 'End') return []
  const isHome = key === 'Home'
  return [isHome ? 'ArrowLeft' : 'ArrowRight', ...(isCommand ? [isHome ? 'ArrowUp' : 'ArrowDown'] : [])]
}

/** Kept free around the cell that holds the keyboard, in pixels. */
const margin = 25

const kinds: Readonly<Record<TableViewRow['type'], 'entry' | 'add' | 'other'>> = {
  entryRow: 'entry',
  addEntryRow: 'add',
  groupHeaderRow: 'other',
  headerRow: 'other',
  footerRow: 'other',
  spacerRow: 'other',
}

export function makeTableCells(scope: Scope, inputs: TableCellsInputs) {
  const { context, entries, newEntries, cellContext$, rows$, columns$, frozenColumnCount$, scroller } = inputs
  const { selection, rights } = context
  const range$ = ObservableValue<CellRange | null>(null)
  const rowContext$ = scope.ComputedObservableValue(() => newEntries.savingTo(cellContext$.getValue()))

  const fields$ = scope.ComputedObservableValue(() => columns$.getValue().filter(({ element }) => element))
  const layout = (): CellLayout<TableViewRow> => ({
    rows: peek(rows$),
    kindOf: ({ type }) => (type === 'addEntryRow' && !peek(rights.canCreate$) ? 'other' : kinds[type]),
    groupOf: ({ groupKey }) => groupKey,
    columnKeys: peek(fields$).map(({ key }) => key),
  })
  const findRow = (key: string) => peek(rows$).at(peek(rows$).placeOf(key))
  const findElement = (key: string): ListElement | undefined =>
    columns$.getValue().find(column => column.key === key)?.element

  /** What stands in a cell, or would. */
  function find({ rowKey, columnKey }: CellAddress): { entry: ListEntry; element: ListElement } | undefined {
    const element = findElement(columnKey)
    const rows = rows$.getValue()
    const row = rows.at(rows.placeOf(rowKey))
    if (!element) return undefined
    if (row?.type === 'entryRow') return { element, entry: row.entry }
    if (row?.type === 'addEntryRow') return { element, entry: newEntries.nextIn(row.groupKey) }
    const entry = newEntries.findComing(rowKey)
    return entry && { element, entry }
  }

  const place$ = scope.ComputedObservableValue((): EditorPlace | undefined => {
    const range = range$.getValue()
    const rows = rows$.getValue()
    const columns = columns$.getValue()
    const column = range ? columns.findIndex(({ key }) => key === range.columnKey) : -1
    if (!range || column < 0) return undefined
    const found = rows.placeOf(range.rowKey)
    // An entry on its way comes where the row that made it is now.
    const row = found < 0 && newEntries.findComing(range.rowKey) ? rows.length - 2 : found
    if (row < 0) return undefined
    return {
      left: scroller.getOffsetX(column),
      top: scroller.getOffsetY(row),
      width: (columns[column] as TableViewColumn).width,
      height: scroller.getOffsetY(row + 1, row),
      isFrozen: column < frozenColumnCount$.getValue(),
    }
  })
  function scrollIntoView({ rowKey, endKey, columnKey }: CellRange): void {
    // Of a range the end that moves.
    const rowIndex = peek(rows$).placeOf(isRange({ rowKey, endKey, columnKey }) ? endKey : rowKey)
    const columnIndex = peek(columns$).findIndex(({ key }) => key === columnKey)
    if (columnIndex < 0) return
    const frozenColumnCountLeft = peek(frozenColumnCount$)
    const closely = { padding: margin, minimalMovement: true }
    const frozenRows = { frozenRowCountTop: 1, frozenRowCountBottom: 1 }
    batch(() => {
      // An entry on its way has no row yet. The one that made it is in sight.
      if (rowIndex >= 0)
        scroller.scrollTop$.setValue(scroller.getScrollTopForRowToBeInViewport({ rowIndex, ...frozenRows, ...closely }))
      if (columnIndex < frozenColumnCountLeft) return
      scroller.scrollLeft$.setValue(
        scroller.getScrollLeftForColumnToBeInViewport({ columnIndex, frozenColumnCountLeft, ...closely }),
      )
    })
  }

  /** A new entry begins with a text. */
  function beginWithText(range: CellRange): CellRange {
    const element = findElement(range.columnKey)
    if (findRow(range.rowKey)?.type !== 'addEntryRow' || (element && fieldViewOf(element).line)) return range
    return { ...range, columnKey: peek(fields$)[0]?.key ?? range.columnKey }
  }
  /** The entries of the range when it was selected. */
  let chosen: ReadonlySet<string> = new Set()
  // Where one of its ends moves, entries that nobody has chosen would lie between them, and the next paste goes there.
  scope.own(
    rows$.onChange(() => {
      const range = peek(range$)
      if (range && isRange(range) && keysInRange(layout(), range).some(key => !chosen.has(key)))
        range$.setValue(oneCell(range))
    }),
  )
  /** False while a text that can't be read keeps its cell. */
  function select(wanted: CellRange | null): boolean {
    const range = wanted && beginWithText(wanted)
    if (!typing.select(range && { rowKey: range.rowKey, columnKey: range.columnKey })) return false
    newEntries.takeMade()
    // Whoever comes back to it changes it like any other.
    if (range?.rowKey !== filled?.uuid) filled = undefined
    dated = undefined
    isTicked = false
    range$.setValue(range)
    chosen = new Set(range && keysInRange(layout(), range))
    if (selection.count()) selection.clear()
    if (range) scrollIntoView(range)
    return true
  }
  const setMainCell = (cell: CellAddress) => select(oneCell(cell))

  const keysInRange$ = scope.ComputedObservableValue(() => {
    const range = range$.getValue()
    rows$.getValue()
    return new Set(range && isRange(range) ? keysInRange(layout(), range) : [])
  })

  // ---- Typing
  const typing = makeCellTyping<CellAddress>(scope, {
    list$: context.list$,
    context$: rowContext$,
    find,
    onEnd(cell, end, isBackwards) {
      const uuid = newEntries.takeMade()
      if (end === 'leave') left = uuid === undefined ? undefined : { uuid, addRowKey: cell.rowKey }
      if (end === 'Enter') goDown(cell, isBackwards)
      if (end !== 'Tab') return
      if (uuid !== undefined) filled = { uuid, addRowKey: cell.rowKey }
      select(moveByTab(oneCell({ ...cell, rowKey: uuid ?? cell.rowKey }), isBackwards))
    },
  })

  // ---- A new entry, filled in field by field
  /** Made by the last text in the row that adds one, and left by Tab: its other fields come next. */
  let filled: { uuid: string; addRowKey: string } | undefined
  /** Made by a text that was left for something else, which may be another field of it: until the next press. */
  let left: typeof filled
  scope.listen(document, 'pointerdown', () => (left = undefined), { capture: true })
  /** The box in the selected cell was just ticked or unticked, and Enter leads on as it does from what was typed. */
  let isTicked = false
  /** Enter may have been for its date alone, and not for all of the entry: Tab then goes on behind that date. */
  let dated: { entry: { uuid: string; addRowKey: string }; cell: CellAddress } | undefined
  function goDown(cell: CellAddress, isBackwards: boolean): void {
    const entry = !isBackwards && filled?.uuid === cell.rowKey ? filled : undefined
    const isLeft = setMainCell((entry && beginNext(entry)) ?? cellBelow(layout(), cell, isBackwards ? -1 : 1))
    const element = findElement(cell.columnKey)
    if (isLeft && entry && element && typeNameOf(element) === 'Date') dated = { entry, cell }
  }
  function tabFrom(range: CellRange, isBackwards: boolean): CellRange {
    if (!dated || isBackwards) return moveByTab(range, isBackwards)
    filled = dated.entry
    return moveByTab(oneCell(dated.cell), false)
  }
  function beginNext({ addRowKey }: { addRowKey: string }): CellAddress | undefined {
    const [column] = peek(fields$)
    return column && { rowKey: addRowKey, columnKey: column.key }
  }
  /**
   * What was typed in the row that adds an entry makes it, and that row then stands below. Whoever presses another cell of
   * the line means this entry, and not one more. Undefined while a text that can't be read keeps its cell.
   */
  function goOnWithNewEntry(cell: CellAddress): CellAddress | undefined {
    const { rowKey, columnKey } = peek(range$) ?? {}
    const isSameLine = rowKey === cell.rowKey && columnKey !== cell.columnKey
    if (!isSameLine || findRow(cell.rowKey)?.type !== 'addEntryRow') return cell
    if (!typing.select(null)) return undefined
    const uuid = newEntries.takeMade()
    filled = uuid === undefined ? left : { uuid, addRowKey: cell.rowKey }
    return filled?.addRowKey === cell.rowKey ? { ...cell, rowKey: filled.uuid } : cell
  }
  /** Its row may not be there yet, so the rows can't say what is beside or below. */
  function moveByTab(range: CellRange, isBackwards: boolean): CellRange {
    const present = layout()
    if (filled?.uuid !== range.rowKey) {
      const pressed = { key: 'Tab', shiftKey: isBackwards, isCommand: false, isRightToLeft: false }
      return moveSelection(range, pressed, present) ?? range
    }
    const { columnKeys } = present
    const columnKey = columnKeys[columnKeys.indexOf(range.columnKey) + (isBackwards ? -1 : 1)]
    const next = columnKey === undefined ? !isBackwards && beginNext(filled) : { rowKey: range.rowKey, columnKey }
    return next ? oneCell(next) : range
  }
  // Whoever types in an entry keeps it in sight.
  scope.createEffect<Stop | undefined>(letGo => {
    const uuid = typing.isEditing$.getValue() ? peek(range$)?.rowKey : undefined
    letGo?.()
    return uuid === undefined ? undefined : entries.hold(uuid)
  })
  function isSwitch(columnKey: string): boolean {
    const element = findElement(columnKey)
    return element !== undefined && fieldViewOf(element).toggle !== undefined
  }
  /** For whoever may only read, a title leads to its entry: there is nothing else to do with it. */
  function edit({ rowKey, columnKey }: CellAddress): void {
    const row = findRow(rowKey)
    const { openEntry } = context.commands
    if (openEntry && row?.type === 'entryRow' && !peek(rights.canEdit$) && findElement(columnKey)?.isPrimary)
      openEntry(row.entry)
    else typing.edit({ rowKey, columnKey })
    isTicked = isSwitch(columnKey)
  }

  // ---- What a key means on a cell that nobody types in
  function changeRange(range: CellRange): void {
    selection.select(keysInRange(layout(), range))
    const element = findElement(range.columnKey)
    // What is typed at once is for its dialog. Here it would change the first of these cells.
    const letTypingGo = holdTypingForNextDialog(document.activeElement ?? undefined)
    const changing = scope.service('BulkOperationService').openBulkActionModalForSelectedEntries(element)
    carryOut(changing.finally(letTypingGo))
  }
  /** On a single cell many people mean its value alone. Several entries are asked about in any case. */
  async function isMeant(range: CellRange): Promise<boolean> {
    const row = findRow(range.rowKey)
    if (isRange(range) || row?.type !== 'entryRow' || !peek(rights.canArchive$)) return true
    const title = text('DEPRECATE_ENTRIES', { entryName: nameInSentence(peek(context.list$), 1) })
    const question = { title, text: getEntryDisplayString(row.entry, peek(context.list$)), okButtonText: title }
    return scope.service('TavrikConfirmService').confirmAsBoolean(question)
  }
  /** What was selected, or else the entries that are ticked, after a question. */
  async function archive(): Promise<void> {
    const range = peek(range$)
    if (range && !(await isMeant(range))) return
    const present = layout()
    const next = range && cellBeside(present, range)
    if (range) selection.select(keysInRange(present, range))
    if (!selection.count() || !peek(rights.canArchive$)) return
    await scope.service('BulkOperationService').deprecateSelectedListEntries()
    // Keys would go on meaning what is gone.
    if (range) select(next ? oneCell(next) : null)
  }

  function pressKey(event: KeyboardEvent): boolean {
    const { key, shiftKey, altKey } = event
    const isCommand = event.ctrlKey || event.metaKey
    const range = peek(range$)
    if (isCommand && key.toLowerCase() === 'a') {
      if (select(null)) selection.selectAll()
      return true
    }
    if (altKey) return false
    if (key === 'Delete') {
      carryOut(archive())
      return true
    }
    if (key === 'Escape') {
      if (!range) return false
      select(null)
      return true
    }
    if (!range) {
      if (!key.startsWith('Arrow')) return false
      const first = firstCell(layout())
      if (first) select(first)
      return true
    }
    const arrows = arrowsTo(key, isCommand)
    if (arrows.length) {
      const isFarthest = key === 'Home' || key === 'End'
      const step = { shiftKey, isCommand: isFarthest, isRightToLeft: false }
      select(arrows.reduce((next, arrow) => moveSelection(next, { ...step, key: arrow }, layout()) ?? next, range))
      return true
    }
    const table = inputs.getTable()
    const isRightToLeft = table !== null && getComputedStyle(table).direction === 'rtl'
    const pressed = { key, shiftKey, isCommand, isRightToLeft }
    const moved = key === 'Tab' ? tabFrom(range, shiftKey) : moveSelection(range, pressed, layout())
    if (moved) {
      select(moved)
      return true
    }
    if (isCommand) return false
    if (key === 'Enter' || key === 'F2') {
      if (isRange(range)) changeRange(range)
      else if (isTicked && key === 'Enter') goDown(range, shiftKey)
      else edit(range)
      return true
    }
    if (key === ' ') {
      if (isRange(range) || inputs.toggleBranch(range.rowKey)) return true
      if (isSwitch(range.columnKey)) edit(range)
      // A task is ticked off beside its title.
      else inputs.getTable()?.querySelector<HTMLElement>('[aria-selected=true] .ui-check--task')?.click()
      return true
    }
    // Others are typed into the field.
    return false
  }
  return {
    range$: range$.readOnly(),
    /** Of the column in which several cells are selected. */
    isInRange: (rowKey: string): boolean => keysInRange$.getValue().has(rowKey),
    /** From its upper end on: all that are selected, or this many. */
    entriesInRange(count?: number): ListEntry[] {
      const range = peek(range$)
      const present = layout()
      const [from, to] = (range && rangeIndexes(present, range)) ?? [0, -1]
      const found: ListEntry[] = []
      for (let index = from; count === undefined ? index <= to : found.length < count; index++) {
        if (index < 0 || index >= present.rows.length) break
        const row = present.rows.at(index)
        if (row?.type === 'entryRow') found.push(row.entry)
      }
      return found
    },
    typing,
    place$,
    pressKey,
    findRow,
    findElement,
    layout,
    select,
    setMainCell,
    /** A press on a cell begins to change it. */
    press(cell: CellAddress, isExtending: boolean): void {
      const range = peek(range$)
      if (isExtending && range) return void select({ ...range, endKey: cell.rowKey })
      const meant = goOnWithNewEntry(cell)
      if (meant && setMainCell(meant)) edit(peek(range$) ?? meant)
    },
    /** Ready to type an entry, in the row that adds one to this group. */
    typeNewEntry(addRowKey: string): void {
      const [column] = peek(fields$)
      const cell = column && { rowKey: addRowKey, columnKey: column.key }
      if (cell && setMainCell(cell)) edit(cell)
    },
  }
}
