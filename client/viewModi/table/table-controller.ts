/**
 * What a table knows and does. Entries become groups, groups become rows, and `scroller` says which of them are in
 * sight.
 * Draws nothing: `table-view.tsx` shows it, and tells where the pointer is.
 */
import { enterControlEditMode, makeCellContext } from '#client/controls'
import {
  batch,
  directive,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { type ListViewContext, nameInSentence, type OpenEntries, type ViewSettings } from '#client/lists'
import { nativeScrolling } from '#client/ui'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { getTaskData } from '#shared/tasks/tasks'
import { createUUID } from '#shared/utils/random'
import { catchTyping } from './catch-typing'
import { type Cell, type Move, moveCell } from './cell-moves'
import { buildColumns, countFrozenColumns, type TableViewColumn } from './columns'
import { buildFilterForGroup, canGroupBy, groupEntries, rootGroupKey } from './groups'
import { buildBodyRows, type EntryRow, frameRows, makeFlatRows, makeFrameRow, type TableRows } from './rows'

/** The sizes that the page's style sheet gives rows, which grow on touch screens. */
const tokenOf = (name: string) => Number.parseFloat(getComputedStyle(document.body).getPropertyValue(name))
const margin = 25
/** Milliseconds, for an entry that never appears. */
const longestCatch = 3000

interface GroupSettings extends ViewSettings {
  groupBy?: readonly string[]
  collapsedGroupKeys?: readonly string[]
}

export type TableController = ReturnType<typeof makeTableController>

export function makeTableController(scope: Scope, context: ListViewContext, entries: OpenEntries) {
  const { list$, listElements$, filterTree$, view, rights, selection, commands } = context
  const store = scope.service('TavrikStore')
  const { id } = peek(list$)
  const listId = id as number
  const settings$ = view.settings$ as Observable<GroupSettings>
  const heights = {
    header: tokenOf('--tav-row-table'),
    groupHeader: tokenOf('--tav-row-table-group'),
    entry: tokenOf('--tav-row-table'),
    default: tokenOf('--tav-row-table'),
  }
  const taskData$ = scope.ComputedObservableValue([list$, listElements$], (list, listElements) =>
    getTaskData({ list, listElements }),
  )
  const cellContext$ = makeCellContext(scope, taskData$, rights.canEdit$)

  // ---- Groups and rows
  const groupByElements$ = scope.ComputedObservableValue([listElements$, settings$], (elements, { groupBy = [] }) =>
    groupBy.flatMap(uuid => elements.find(element => element.uuid === uuid && canGroupBy(element)) ?? []),
  )
  const decimalFormat$ = scope.ComputedObservableValue(() => cellContext$.getValue().settings.decimalFormat)
  const groups$ = scope.ComputedObservableValue(
    [entries.entries$, groupByElements$, decimalFormat$],
    (entries, elements, decimalFormat) =>
      groupEntries(entries, {
        elements,
        users: elements.length ? peopleIn(entries, elements) : [],
        decimalFormat,
        texts: {
          noValue: ({ name }) => text('NO_VALUE_FOR_ELEMENT', { element: name }),
          untitled: () => text('UNTITLED'),
        },
      }),
  )
  const frame = { header: makeFrameRow('headerRow', heights.header), footer: makeFrameRow('footerRow', heights.header) }
  const known = new WeakMap<ListEntry, EntryRow>()
  const tableRows$ = scope.ComputedObservableValue(
    [groups$, listElements$, settings$],
    (groups, listElements, { collapsedGroupKeys }) => {
      const [root] = groups
      if (root?.isRoot) return makeFlatRows(root.topLevelEntries ?? [], frame, heights.entry, known)
      const given = {
        groups,
        listElements,
        collapsedGroupKeys: new Set(collapsedGroupKeys),
        heights,
        hierarchy: null,
        offerInlineCreationOfEntries: true,
      }
      return frameRows(buildBodyRows(given), frame)
    },
  )
  const rows$ = ObservableValue(frameRows([], frame))

  // ---- Columns
  const viewport = { viewportWidth$: ObservableValue(0), viewportHeight$: ObservableValue(0) }
  const columns$ = scope.ComputedObservableValue([listElements$, settings$], (elements, settings) =>
    buildColumns(listId, elements, settings, tavrikIsOnMobilePhone),
  )
  const frozenColumnCount$ = scope.ComputedObservableValue(
    [columns$, settings$, viewport.viewportWidth$],
    countFrozenColumns,
  )

  const scroller = scope.service('VirtualScrollerLogic')({
    ...viewport,
    columnWidth$: ObservableValue<number | undefined>(150),
    columnWidths$: scope.ComputedObservableValue(() => columns$.getValue().map(({ width }) => width)),
    columnCount$: scope.ComputedObservableValue(() => columns$.getValue().length),
    rowHeight$: ObservableValue<number | undefined>(heights.entry),
    rowHeights$: scope.ComputedObservableValue(() => rows$.getValue().heights),
    rowCount$: scope.ComputedObservableValue(() => rows$.getValue().length),
    preRenderRows: 2,
    preRenderColumns: 1,
  })
  scope.own(scroller.destroy)

  // ---- Cells: one of them is where the keyboard is
  const mainCell$ = ObservableValue<Cell | null>(null)
  const editedRowKey$ = ObservableValue<string | null>(null)
  let table: HTMLElement | null = null

  /** Rows that come and go above leave in place what people look at, and above all what they edit. */
  function showRows(next: TableRows): void {
    const before = peek(rows$)
    const top = peek(scroller.scrollTop$)
    const firstInSight = before.at(scroller.getRowIndex(top + heights.header) ?? 1)
    const anchor = peek(editedRowKey$) ?? (top > 0 ? firstInSight?.key : undefined)
    const place = anchor === undefined ? -1 : before.placeOf(anchor)
    const distance = scroller.getOffsetY(place) - top
    batch(() => {
      rows$.setValue(next)
      const nextPlace = place < 0 ? -1 : next.placeOf(anchor as string)
      if (nextPlace >= 0) scroller.scrollTop$.setValue(scroller.getOffsetY(nextPlace) - distance)
    })
  }
  scope.own(tableRows$.stream(showRows))

  function scrollIntoView({ rowKey, columnKey }: Cell): void {
    const rowIndex = peek(rows$).placeOf(rowKey)
    const columnIndex = peek(columns$).findIndex(({ key }) => key === columnKey)
    const frozenColumnCountLeft = peek(frozenColumnCount$)
    const closely = { padding: margin, minimalMovement: true }
    batch(() => {
      scroller.scrollTop$.setValue(
        scroller.getScrollTopForRowToBeInViewport({
          rowIndex,
          frozenRowCountTop: 1,
          frozenRowCountBottom: 1,
          ...closely,
        }),
      )
      if (columnIndex < frozenColumnCountLeft) return
      scroller.scrollLeft$.setValue(
        scroller.getScrollLeftForColumnToBeInViewport({ columnIndex, frozenColumnCountLeft, ...closely }),
      )
    })
  }

  function setMainCell(cell: Cell | null): void {
    mainCell$.setValue(cell)
    if (cell) scrollIntoView(cell)
  }
  const neighbourOf = (cell: Cell | null, move: Move) => moveCell(cell, move, peek(rows$), peek(columns$))
  const findRow = (key: string) => peek(rows$).at(peek(rows$).placeOf(key))
  const findEntryRow = (key: string): EntryRow | undefined => {
    const row = findRow(key)
    return row?.type === 'entryRow' ? row : undefined
  }
  const findElement = (key: string) => peek(columns$).find(column => column.key === key)?.element
  /** Until then a row that was just scrolled to is not on the page. */
  const drawn = () => new Promise<void>(resolve => void scope.after(0, resolve))

  async function enterControlEditModeForCell(
    cell: Cell,
    readInitialInput: () => string | undefined = () => undefined,
  ): Promise<void> {
    const [row, listElement] = [findEntryRow(cell.rowKey), findElement(cell.columnKey)]
    if (!row || !listElement) return
    const parameters = { list: peek(list$), listElement, listEntry: row.entry, context: peek(cellContext$) }
    setMainCell(cell)
    await drawn()
    const domElement = table?.querySelector<HTMLElement>(
      `[element-uuid="${listElement.uuid}"][entry-uuid="${row.key}"]`,
    )
    if (!domElement) return
    mainCell$.setValue(null)
    editedRowKey$.setValue(row.key)
    const editing = scope.child('editing')
    editing.own(entries.hold(row.key))
    // Tab goes along the row, Enter to the entry right below.
    let target = cell
    const choose = ({ key, shiftKey }: KeyboardEvent) => {
      if (key === 'Tab') target = neighbourOf(cell, { along: shiftKey ? -1 : 1, wraps: true }) ?? cell
      else if (key === 'Enter') target = entryBelow(cell) ?? cell
    }
    editing.listen(domElement, 'keydown', choose, { capture: true })
    await enterControlEditMode(scope, { ...parameters, domElement, initialInput: readInitialInput() }).catch(() => {
      target = cell
    })
    editedRowKey$.setValue(null)
    editing.end()
    // A press elsewhere has chosen its own cell by then.
    if (peek(mainCell$)) return
    setMainCell(target)
    table?.focus({ preventScroll: true })
  }
  const entryBelow = ({ rowKey, columnKey }: Cell): Cell | undefined => {
    const below = peek(rows$).at(peek(rows$).placeOf(rowKey) + 1)
    return below?.type === 'entryRow' ? { rowKey: below.key, columnKey } : undefined
  }

  async function createEntryAndEnterEditMode(filter: FilterTree | null, elementUUID?: string): Promise<void> {
    if (!peek(rights.canCreate$)) return
    const uuid = createUUID()
    const bare = { listId, uuid }
    // On a phone no field opens by itself that could take over what was typed.
    const readTyped = tavrikIsOnMobilePhone ? () => undefined : catchTyping(scope)
    // Whatever becomes of the entry, the keys go back to the page.
    scope.after(longestCatch, readTyped)
    const values: NewEntry = filter
      ? await store.entries({ listId }).tryToMatchFilter({ listEntry: bare, filter, userId: undefined })
      : {}
    await store.dispatch(store.entry(bare).create({ ...values, sortOrder: 'highest' }))
    const columnKey = elementUUID ?? peek(columns$).find(({ element }) => element)?.key
    if (!columnKey) return
    const stop = ObservableValue.when(
      rows$,
      rows => rows.placeOf(uuid) >= 0,
      () => {
        const cell = { rowKey: uuid, columnKey }
        if (tavrikIsOnMobilePhone) setMainCell(cell)
        else void enterControlEditModeForCell(cell, readTyped)
      },
    )
    scope.own(stop)
    // A search can't be met by an entry that says nothing yet.
    if (peek(rows$).placeOf(uuid) < 0 && filter) commands.clearFilter()
  }

  function saveSettings(settings: GroupSettings): void {
    view.extendSettings(settings)
    void view.save()
  }

  return {
    listId,
    list$,
    view,
    rights,
    entries,
    selection,
    cellContext$,
    taskData$,
    rows$,
    columns$,
    frozenColumnCount$,
    groupByElements$,
    scroller,
    mainCell$,
    /** Of its page element, for whoever has the page read out. */
    mainCellId: `main-cell-of-${listId}`,
    editedRowKey$,
    heights,
    attach: directive(nativeScrolling(scope, scroller, viewport), (element: HTMLElement) => {
      table = element
      return undefined
    }),
    itemName: (amount = 1) => nameInSentence(list$.getValue(), amount),
    findRow,
    findEntryRow,
    findElement,
    setMainCell,
    enterFirstCellInSight() {
      const index = scroller.getRowIndex(peek(scroller.scrollTop$) + heights.header) ?? 0
      const above = peek(rows$).at(index - 1)
      setMainCell(above ? neighbourOf({ rowKey: above.key, columnKey: '' }, { down: 1 }) : neighbourOf(null, {}))
    },
    moveMainCell: (move: Move) => setMainCell(neighbourOf(peek(mainCell$), move)),
    enterControlEditModeForCell: (cell: Cell, initialInput?: string) =>
      enterControlEditModeForCell(cell, () => initialInput),
    createEntryAndEnterEditMode,
    createEntryInGroup: (groupKey = rootGroupKey) =>
      createEntryAndEnterEditMode(
        buildFilterForGroup(groupKey, {
          groups: peek(groups$),
          listElements: peek(listElements$),
          filterTree: peek(filterTree$) as never,
        }),
      ),
    toggleAll: () => (selection.areAllSelected() ? selection.clear() : selection.selectAll()),
    toggleGroup(groupKey: string) {
      const collapsed = new Set(peek(settings$).collapsedGroupKeys)
      if (!collapsed.delete(groupKey)) collapsed.add(groupKey)
      saveSettings({ collapsedGroupKeys: [...collapsed] })
    },
    saveSettings,
    settings$,
  }
}

/** Entries carry the people whom they name. */
function peopleIn(entries: readonly ListEntry[], elements: readonly ListElement[]) {
  const people = new Map<number, { id: number; displayname: string }>()
  for (const { uuid } of elements) {
    for (const entry of entries)
      for (const person of (entry[`${uuid}_persons_sort` as `${string}_persons_sort`] ?? []) as {
        id: number
        displayname: string
      }[])
        people.set(person.id, person)
  }
  return [...people.values()]
}

export type { TableViewColumn }
