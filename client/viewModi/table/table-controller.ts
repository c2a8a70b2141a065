/**
 * What a table knows and does: which rows and columns it has, which of them are in sight, and what a change of them
 * means. Renders nothing: `table-view.tsx` shows it, and tells where the pointer is.
 */
import { followPermission, makeCellContext } from '#client/controls'
import { directive, ObservableValue, peek, type Scope, tavrikIsOnMobilePhone, text } from '#client/core'
import { countEntries, elementConfigOf, nameInSentence, type OpenEntries, revealOpenEntry } from '#client/lists'
import { type HeldRow, holdPosition, nativeScrolling } from '#client/ui'
import type { FilterTree, ListEntry } from '#contract/entries'
import { getEntryDefaultsForElement } from '#shared/entries/defaults'
import { getTaskData } from '#shared/tasks/tasks'
import type { BesideColumns, TableContext } from './beside'
import {
  buildColumns,
  columnsThatFit,
  countFrozenColumns,
  minColumnWidthPx,
  newColumnWidthPx,
  orderWithMoved,
  shareRoom,
} from './columns'
import { buildFilterForGroup, findGroup, getAllGroupKeys, groupKeyOf, pathTo } from './groups'
import { holdTicked } from './hold-ticked'
import { makeNewEntries } from './new-entries'
import { addRowKeyOf, type TableRows, type TableViewRow, withHeldEntry } from './rows'
import { makeTableCells } from './table-cells'
import { makeTableData, type TableSettings } from './table-data'

/** The sizes that the page's style sheet gives rows, which grow on touch screens. */
const tokenOf = (name: string) => Number.parseFloat(getComputedStyle(document.body).getPropertyValue(name))

export type TableController = ReturnType<typeof makeTableController>

export function makeTableController(scope: Scope, context: TableContext, entries: OpenEntries, beside?: BesideColumns) {
  const { list$, listElements$, filterTree$, view, rights, selection } = context
  const { id: listId } = peek(list$)
  const heights = {
    header: tokenOf('--tav-row-table'),
    groupHeader: tokenOf('--tav-row-table-group'),
    entry: tokenOf('--tav-row-table'),
    default: tokenOf('--tav-row-table'),
  }
  const taskData$ = scope.ComputedObservableValue([list$, listElements$], (list, listElements) =>
    getTaskData({ list, listElements }),
  )
  const cellContext$ = makeCellContext(
    scope,
    taskData$,
    rights.canEdit$,
    scope.service('ListFilterService').findSearchedTexts,
  )
  const data = makeTableData(scope, { context, entries, cellContext$, heights })
  const { settings$, groupByElements$, groups$, subentriesElement$, subentries } = data
  /** The table's, with a dragged one where it would land. */
  const rows$ = ObservableValue<TableRows>(peek(data.rows$))

  // ---- Columns
  const viewport = { viewportWidth$: ObservableValue(0), viewportHeight$: ObservableValue(0) }
  /** While a column is dragged: the order that a drop would leave. */
  const triedOrder$ = ObservableValue<readonly string[] | undefined>(undefined)
  const allColumns$ = scope.ComputedObservableValue(
    [listElements$, settings$, triedOrder$],
    (elements, settings, elementOrder = settings.elementOrder as readonly string[] | undefined) =>
      buildColumns(listId, elements, { ...settings, elementOrder }, tavrikIsOnMobilePhone),
  )
  const shownKeys$ = scope.DistinctObservableValue(() =>
    allColumns$
      .getValue()
      .map(({ key }) => key)
      .sort(),
  )
  const wholeWidths$ = scope.DistinctObservableValue(() => settings$.getValue().wholeWidths)
  // Not worked out anew for a width that somebody sets: the other columns keep still.
  const shares$ = scope.ComputedObservableValue([viewport.viewportWidth$, shownKeys$, wholeWidths$], width =>
    shareRoom(peek(allColumns$), peek(settings$), width - newColumnWidthPx),
  )
  const columns$ = beside
    ? scope.ComputedObservableValue([allColumns$, viewport.viewportWidth$], columnsThatFit)
    : scope.ComputedObservableValue([allColumns$, shares$], (columns, shares) =>
        columns.map(column => {
          const isSized = column.element && elementConfigOf(peek(settings$), column.element).width
          return isSized ? column : { ...column, width: column.width + (shares[column.key] ?? 0) }
        }),
      )
  scope.own(
    columns$.stream(columns => {
      const title = columns.find(({ element }) => element)
      if (title) data.titleWidth$.setValue(title.width)
    }),
  )
  const frozenColumnCount$ = beside
    ? scope.ComputedObservableValue(() => columns$.getValue().length)
    : scope.ComputedObservableValue([columns$, settings$, viewport.viewportWidth$], countFrozenColumns)
  /** On phones the menu of a column has room for it. */
  const canAddColumn$ =
    beside || tavrikIsOnMobilePhone ? undefined : followPermission(scope, peek(list$), 'createListElements')
  const columnWidths$ = scope.ComputedObservableValue(() => {
    const widths = columns$.getValue().map(({ width }) => width)
    const others = beside ? beside.canvasWidth$.getValue() - widths.reduce((sum, width) => sum + width, 0) : 0
    if (others > 0) return [...widths, others]
    return canAddColumn$?.getValue() ? [...widths, newColumnWidthPx] : widths
  })

  const scroller = scope.service('VirtualScrollerLogic')({
    ...viewport,
    columnWidth$: ObservableValue<number | undefined>(150),
    columnWidths$,
    columnCount$: scope.ComputedObservableValue(() => columnWidths$.getValue().length),
    rowHeight$: ObservableValue<number | undefined>(heights.entry),
    rowHeights$: scope.ComputedObservableValue(() => rows$.getValue().heights),
    rowCount$: scope.ComputedObservableValue(() => rows$.getValue().length),
    preRenderRows: 2,
    preRenderColumns: 1,
  })
  scope.own(scroller.destroy)

  let table: HTMLElement | null = null

  // On paper nobody scrolls: all columns are there. A timeline beside them stays the window that it is.
  let leftBefore = 0
  if (!beside) {
    scope.listen(window, 'beforeprint', () => {
      leftBefore = peek(scroller.scrollLeft$)
      viewport.viewportWidth$.setValue(peek(scroller.canvasWidth$))
    })
    scope.listen(window, 'afterprint', () => {
      viewport.viewportWidth$.setValue(table?.clientWidth ?? 0)
      scroller.scrollLeft$.setValue(leftBefore)
    })
  }

  const getFilter = (groupKey: string): FilterTree | null =>
    buildFilterForGroup(groupKey, {
      groups: peek(groups$),
      listElements: peek(listElements$),
      filterTree: peek(filterTree$) as never,
    })
  const newEntries = makeNewEntries(scope, {
    context,
    entries,
    getFilter,
    isInTree: data.isInTree,
    getValues: () => beside?.valuesOfNewEntry() ?? {},
  })
  const cells = makeTableCells(scope, {
    context,
    entries,
    newEntries,
    cellContext$,
    rows$,
    columns$,
    frozenColumnCount$,
    scroller,
    getTable: () => table,
    toggleBranch(entryUuid) {
      const row = cells.findRow(entryUuid)
      const hasBranch = data.isInTree() && row?.type === 'entryRow' && subentries.shouldShowSubentriesToggle(row.entry)
      if (hasBranch) subentries.toggleEntryCollapsed(entryUuid)
      return hasBranch
    },
  })

  // ---- Rows
  const ticked = holdTicked(scope, entries)
  let held: HeldRow<TableViewRow> | null = null
  const show = () => rows$.setValue(held ? withHeldEntry(peek(data.rows$), held) : peek(data.rows$))
  /** Rows that come and go above leave in place what people look at, and above all the row that they work in. */
  const follow = () =>
    holdPosition(
      {
        scroller,
        getRows: () => peek(rows$),
        frozenHeight: heights.header,
        findKeyInUse: () => ticked.findLast() ?? peek(cells.range$)?.rowKey,
      },
      show,
    )
  scope.own(data.rows$.onChange(follow))

  function showRow(rowIndex: number): void {
    const frozen = { frozenRowCountTop: 1, frozenRowCountBottom: 1 }
    scroller.scrollTop$.setValue(
      scroller.getScrollTopForRowToBeInViewport({ rowIndex, ...frozen, minimalMovement: true }),
    )
  }
  revealOpenEntry(scope, [rows$, viewport.viewportHeight$], ({ uuid }) => {
    const rowIndex = peek(rows$).placeOf(uuid)
    if (rowIndex < 0 || !peek(viewport.viewportHeight$)) return false
    showRow(rowIndex)
    return true
  })

  function saveSettings(settings: TableSettings): Promise<unknown> {
    view.extendSettings(settings)
    return view.save()
  }

  // ---- New entries, wherever they belong
  function exampleOfNewEntry(): ListEntry {
    const now = new Date().toISOString()
    const values = peek(groupByElements$).map(element => getEntryDefaultsForElement(element, { now, user: null }))
    return Object.assign({ uuid: 'example', listId, sortOrder: 0 }, ...values)
  }
  /** The group is there from now on, also where no entry is in it yet, so that one can be typed. */
  function findGroupOfNewEntries(): string {
    const example = exampleOfNewEntry()
    const key = groupKeyOf(example, peek(groupByElements$))
    if (!findGroup(key, peek(groups$))) data.showGroupOf(example)
    return key
  }

  return {
    ...data,
    beside,
    leastColumnWidth: beside?.leastColumnWidth ?? minColumnWidthPx,
    listId,
    list$,
    listElements$,
    view,
    rights,
    entries,
    selection,
    cellContext$,
    taskData$,
    rows$,
    columns$,
    canAddColumn$,
    frozenColumnCount$,
    scroller,
    cells,
    newEntries,
    /** Of the page element of the cell with the keyboard, for whoever has the page read out. */
    mainCellId: `main-cell-of-${listId}`,
    heights,
    attach: directive(nativeScrolling(scope, scroller, viewport), (element: HTMLElement) => {
      table = element
      return undefined
    }),
    holdTicked: ticked.attach,
    /** The rows as something to drag entries in. */
    draggedRows: {
      logic: scroller,
      source: () => peek(data.rows$),
      onSourceChange: (observer: () => void) => data.rows$.onChange(observer),
      findRow: (key: string | undefined) => (key === undefined ? undefined : cells.findRow(key)),
      findElement: (key: string): HTMLElement | undefined =>
        table?.querySelector<HTMLElement>(`[data-key="${CSS.escape(key)}"]`) ?? undefined,
      hold(row: HeldRow<TableViewRow> | null) {
        if (row === held) return
        held = row
        show()
      },
      scrollTo: async ({ rowIndex }: { rowIndex: number }) => showRow(rowIndex),
    },
    countEntries: (count: number) => countEntries(list$.getValue(), count),
    itemName: (amount = 1) => nameInSentence(list$.getValue(), amount),
    /**
     * In this group, or else where new entries belong. In any other one, such as that of the cell that was changed last, it
     * would get what those entries have: the customer who pays for them. Entries are typed into innermost groups: what hides
     * them opens.
     */
    createEntry(groupKey?: string): void {
      if (!peek(rights.canCreate$)) return
      const wanted = groupKey && findGroup(groupKey, peek(groups$)) ? groupKey : findGroupOfNewEntries()
      const path = pathTo(wanted, peek(groups$))
      let below = path.length ? path.at(-1)?.subGroups : peek(groups$)
      const keys = [wanted, ...getAllGroupKeys(below ?? [])]
      const findRowKey = () => keys.map(addRowKeyOf).find(key => peek(rows$).placeOf(key) >= 0)
      const addRowKey = findRowKey()
      if (addRowKey) {
        cells.typeNewEntry(addRowKey)
        return
      }
      for (; below?.[0]; below = below[0].subGroups) path.push(below[0])
      const folded = peek(data.collapsedGroupKeys$)
      const others = folded.filter(folded => !path.some(({ key }) => key === folded))
      const stop = rows$.onChange(() => {
        const opened = findRowKey()
        if (!opened) return
        stop()
        scope.after(0, () => cells.typeNewEntry(opened))
      })
      scope.own(stop)
      data.collapseGroups(others)
    },
    /** Also one that is still on its way. New ones stand at the end, out of sight. */
    showColumn(uuid: string): void {
      const stop = columns$.stream(columns => {
        const columnIndex = columns.findIndex(({ key }) => key === uuid)
        if (columnIndex < 0) return
        scope.after(0, () => {
          stop()
          const frozenColumnCountLeft = peek(frozenColumnCount$)
          scroller.scrollLeft$.setValue(
            scroller.getScrollLeftForColumnToBeInViewport({
              columnIndex,
              frozenColumnCountLeft,
              minimalMovement: true,
              // The button for the next one lies over the end of the headings.
              padding: newColumnWidthPx,
            }),
          )
        })
      })
      scope.own(stop)
    },
    toggleAll: () => (selection.areAllSelected() ? selection.clear() : selection.selectAll()),
    toggleGroup(groupKey: string) {
      const collapsed = new Set(peek(data.collapsedGroupKeys$))
      if (!collapsed.delete(groupKey)) collapsed.add(groupKey)
      data.collapseGroups([...collapsed])
    },
    /** Whether there are groups or branches. */
    canFold: () => groupByElements$.getValue().length > 0 || subentriesElement$.getValue() !== null,
    openAll() {
      if (peek(data.collapsedGroupKeys$).length) data.collapseGroups([])
      subentries.openAllEntries()
    },
    closeAll() {
      if (peek(groupByElements$).length) data.collapseGroups(getAllGroupKeys(peek(groups$)))
      if (peek(subentriesElement$)) subentries.collapseAllEntries()
    },
    /** Shows a column right behind another, or first; `keepColumn` leaves it there. */
    tryColumn: (uuid: string, anchor: string | undefined) =>
      triedOrder$.setValue(orderWithMoved(peek(listElements$), peek(settings$), uuid, anchor)),
    /** For whoever drags it without seeing it. */
    placeOfColumn: (index: number) => text('TABLE_VIEW.COLUMN_PLACE', { place: index + 1 }),
    forgetTriedColumn: () => triedOrder$.setValue(undefined),
    keepColumn() {
      const elementOrder = peek(triedOrder$)
      if (elementOrder) saveSettings({ elementOrder })
      triedOrder$.setValue(undefined)
    },
    saveSettings,
  }
}
