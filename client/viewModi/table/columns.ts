/** The columns of a table: which there are, how wide, and which of them stand still. */
import { sortBy, sumBy } from 'es-toolkit'
import { elementConfigOf, type ViewSettings } from '#client/lists'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId, type FieldTypeName } from '#shared/elements/element-categories'
import { findUnit } from '#shared/text/numbers'

export interface TableViewColumn {
  key: string
  type: 'rowNumberColumn' | 'elementColumn' | 'spacerColumn'
  listId: number
  /** Of a field's column. */
  element?: ListElement
  width: number
}

export const rowNumberKey = 'row-number'
export const minColumnWidthPx = 40
/** Behind the last column, where a new one begins. */
export const newColumnWidthPx = 48
const otherWidth = 150
/** A title has most to say. Where there is little room, it leaves some to the next column. */
const titleWidth = { usual: 284, onPhones: 216 }
/** What usually stands in them fits. */
const usualWidths: { readonly [Name in FieldTypeName]?: number } = {
  Textfield: 220,
  Link: 180,
  Number: 112,
  Formula: 112,
  Date: 208, // with the end of a period, also with the year first
  Checkbox: 112,
  Categories: 136,
  Persons: 156,
}

/** The sum of the column has room for millions, and for "CHF". */
const amountWidth = 136

/** By the uuid of their fields, in pixels. */
export interface FittedColumns {
  fittedWidths?: Readonly<Record<string, number>>
  /** Of titles and texts: what they would take to show all. */
  wholeWidths?: Readonly<Record<string, number>>
}
interface TableSettings extends FittedColumns {
  elementOrder?: readonly string[]
  frozenColumnCount?: number
  rowNumberColumnWidth?: number
}
const settingsOf = (settings: ViewSettings) => settings as TableSettings

/** Fields in the order of the view; new ones, which it does not know yet, behind the others. */
function inOrderOf<Field extends Pick<ListElement, 'uuid'>>(
  elements: readonly Field[],
  settings: ViewSettings,
): Field[] {
  const { elementOrder = [] } = settingsOf(settings)
  return sortBy(elements, [({ uuid }) => elementOrder.indexOf(uuid) + 1 || Number.POSITIVE_INFINITY])
}
/** Right behind `anchor`, or first of all. Hidden fields keep their places among the others. */
export function orderWithMoved(
  elements: readonly Pick<ListElement, 'uuid'>[],
  settings: ViewSettings,
  moved: string,
  anchor: string | undefined,
): string[] {
  const others = inOrderOf(elements, settings).flatMap(({ uuid }) => (uuid === moved ? [] : uuid))
  return others.toSpliced(anchor === undefined ? 0 : others.indexOf(anchor) + 1, 0, moved)
}

function widthOf(element: ListElement, settings: ViewSettings, isNarrow: boolean): number {
  const stored = Number.parseFloat(elementConfigOf(settings, element).width ?? '')
  if (Number.isFinite(stored)) return Math.max(stored, minColumnWidthPx)
  if (element.isPrimary) return isNarrow ? titleWidth.onPhones : titleWidth.usual
  const fitted = settingsOf(settings).fittedWidths?.[element.uuid]
  if (fitted) return fitted
  if (findUnit(element)) return amountWidth
  return usualWidths[elementcategoriesById[element.elementcategory as FieldTypeId]?.name] ?? otherWidth
}

export function buildColumns(
  listId: number,
  elements: readonly ListElement[],
  settings: ViewSettings,
  isNarrow: boolean,
): TableViewColumn[] {
  const { rowNumberColumnWidth } = settingsOf(settings)
  const shown = elements.filter(element => !elementConfigOf(settings, element).isHidden)
  const columns = inOrderOf(shown, settings).map(
    (element): TableViewColumn => ({
      key: element.uuid,
      type: 'elementColumn',
      listId,
      element,
      width: widthOf(element, settings, isNarrow),
    }),
  )
  const rowNumbers: TableViewColumn = {
    key: rowNumberKey,
    type: 'rowNumberColumn',
    listId,
    width: rowNumberColumnWidth ?? 48,
  }
  return isNarrow ? columns : [rowNumbers, ...columns]
}

/**
 * What is free beside the columns, for texts that are cut and that nobody has sized: by the uuid of their fields, in
 * pixels. Those that lack least get all of that.
 */
export function shareRoom(
  columns: readonly TableViewColumn[],
  settings: ViewSettings,
  room: number,
): Readonly<Record<string, number>> {
  const { wholeWidths = {} } = settingsOf(settings)
  let free = room - sumBy(columns, ({ width }) => width)
  const cut = columns.flatMap(({ element, width }) => {
    const lack = element ? (wholeWidths[element.uuid] ?? 0) - width : 0
    return element && lack > 0 && !elementConfigOf(settings, element).width ? [{ uuid: element.uuid, lack }] : []
  })
  const shares = sortBy(cut, ['lack']).map(({ uuid, lack }, place) => {
    const share = Math.max(0, Math.min(lack, Math.floor(free / (cut.length - place))))
    free -= share
    return [uuid, share]
  })
  return Object.fromEntries(shares)
}

/** What stands still must leave room for what moves. */
const maxShare = 0.65

/** In pixels: as on an upright tablet beside an open entry. */
const tight = { viewportWidth: 400, leastBeside: 128, leastTitle: 172 }

/** Without the numbers of rows, and with a title that leaves as much as it can spare. */
function narrowed(columns: readonly TableViewColumn[], viewportWidth: number): TableViewColumn[] {
  const room = Math.max(viewportWidth - tight.leastBeside, tight.leastTitle)
  const [title, ...others] = columns.filter(({ element }) => element)
  return title ? [{ ...title, width: Math.min(title.width, room) }, ...others] : []
}

/** For columns that all stand still: the last ones give way on a narrow screen, and the title stays. */
export function columnsThatFit(columns: readonly TableViewColumn[], viewportWidth: number): TableViewColumn[] {
  const isTight = viewportWidth > 0 && viewportWidth < tight.viewportWidth
  const wanted = isTight ? narrowed(columns, viewportWidth) : columns
  const title = wanted.findIndex(({ element }) => element)
  let width = 0
  return wanted.filter((column, index) => {
    width += column.width
    return index <= title || viewportWidth === 0 || width <= viewportWidth * maxShare
  })
}

export function countFrozenColumns(
  columns: readonly TableViewColumn[],
  settings: ViewSettings,
  viewportWidth: number,
): number {
  const first = columns[0]?.type === 'rowNumberColumn' ? 2 : 1
  let count = Math.min(settingsOf(settings).frozenColumnCount ?? first, columns.length)
  const widthOfFrozen = () => columns.slice(0, count).reduce((sum, { width }) => sum + width, 0)
  while (count > 0 && viewportWidth > 0 && widthOfFrozen() > viewportWidth * maxShare) count--
  return count
}
