/**
 * What a table knows and does. Entries become groups, groups become rows, and `scroller` says which of them are in
 * sight.
 * Draws nothing: `table-view.tsx` shows it, and tells where the pointer is.
 */
import { makeCellContext } from '#client/controls'
import {
  directive,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { type ListViewContext, nameInSentence, type OpenEntries, type ViewSettings } from '#client/lists'
import { holdPosition, nativeScrolling } from '#client/ui'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { getTaskData } from '#shared/tasks/tasks'
import { buildColumns, countFrozenColumns, type TableViewColumn } from './columns'
import { buildFilterForGroup, canGroupBy, groupEntries, rootGroupKey } from './groups'
import { makeNewEntries } from './new-entries'
import { buildBodyRows, type EntryRow, frameRows, makeFlatRows, makeFrameRow, type TableRows } from './rows'
import { makeTableCells } from './table-cells'

/** The sizes that the page's style sheet gives rows, which grow on touch screens. */
const tokenOf = (name: string) => Number.parseFloat(getComputedStyle(document.body).getPropertyValue(name))

interface GroupSettings extends ViewSettings {
  groupBy?: readonly string[]
  collapsedGroupKeys?: readonly string[]
}

export type TableController = ReturnType<typeof makeTableController>

export function makeTableController(scope: Scope, context: ListViewContext, entries: OpenEntries) {
  const { list$, listElements$, filterTree$, view, rights, selection } = context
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

  let table: HTMLElement | null = null

  const getFilter = (groupKey: string): FilterTree | null =>
    buildFilterForGroup(groupKey, {
      groups: peek(groups$),
      listElements: peek(listElements$),
      filterTree: peek(filterTree$) as never,
    })
  const newEntries = makeNewEntries(scope, { context, entries, getFilter, isInTree: () => false })
  const cells = makeTableCells(scope, {
    ...{ context, entries, newEntries, cellContext$, rows$, columns$, frozenColumnCount$, scroller },
    getTable: () => table,
    toggleBranch: () => false,
  })

  /** Rows that come and go above leave in place what people look at, and above all the row that they work in. */
  const showRows = (next: TableRows) =>
    holdPosition(
      {
        scroller,
        getRows: () => peek(rows$),
        frozenHeight: heights.header,
        findKeyInUse: () => peek(cells.range$)?.rowKey,
      },
      () => rows$.setValue(next),
    )
  scope.own(tableRows$.stream(showRows))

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
    cells,
    /** Of the page element of the cell with the keyboard, for whoever has the page read out. */
    mainCellId: `main-cell-of-${listId}`,
    heights,
    attach: directive(nativeScrolling(scope, scroller, viewport), (element: HTMLElement) => {
      table = element
      return undefined
    }),
    itemName: (amount = 1) => nameInSentence(list$.getValue(), amount),
    /** In this group, or where the keyboard is. */
    createEntry(groupKey?: string): void {
      if (!peek(rights.canCreate$)) return
      const rows = peek(rows$)
      const wanted = groupKey ?? cells.findRow(peek(cells.range$)?.rowKey ?? '')?.groupKey ?? rootGroupKey
      const addRowKey = [wanted, ...peek(groups$).map(({ key }) => key)]
        .map(key => `${key}--add-entry-row`)
        .find(key => rows.placeOf(key) >= 0)
      if (addRowKey) cells.typeNewEntry(addRowKey)
      // All groups are folded, or there are none yet.
      else void newEntries.createNow(rootGroupKey)
    },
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
