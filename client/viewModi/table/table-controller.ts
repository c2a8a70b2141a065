/**
 * What a table knows and does. Entries become groups, groups become rows, and `scroller` says which of them are in sight.
 * Draws nothing: `table-view.tsx` shows it, and tells where the pointer is.
 */
import { canEditInline, enterControlEditMode, makeReader } from '#client/controls'
import { batch, directive, type Observable, ObservableValue, peek, type Scope, tavrikIsOnMobilePhone, text } from '#client/core'
import { everything, type ListView, nameInSentence, noSelection, type OpenEntries, type ViewSettings } from '#client/lists'
import { nativeScrolling } from '#client/ui'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { createUUID } from '#shared/random'
import { getTaskData } from '#shared/tasks'
import { type Cell, type Move, moveCell } from './cell-moves'
import { buildColumns, countFrozenColumns, type TableViewColumn } from './columns'
import { buildFilterForGroup, canGroupBy, groupEntries, rootGroupKey } from './groups'
import { buildBodyRows, type EntryRow, type TableViewRow } from './rows'

export interface TableInputs {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
  entries: OpenEntries
  filterTree$: Observable<FilterTree | null>
  view: ListView
  selection$: ObservableValue<typeof noSelection>
}

/** The sizes that the page's style sheet gives rows, which grow on touch screens. */
const tokenOf = (name: string) => Number.parseFloat(getComputedStyle(document.body).getPropertyValue(name))
const margin = 25

interface GroupSettings extends ViewSettings {
  groupBy?: readonly string[]
  collapsedGroupKeys?: readonly string[]
}

export type TableController = ReturnType<typeof makeTableController>

export function makeTableController(scope: Scope, { list$, listElements$, entries, filterTree$, view, selection$ }: TableInputs) {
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
  const taskData$ = scope.ComputedObservableValue([list$, listElements$], (list, listElements) => getTaskData({ list, listElements }))
  const reader$ = makeReader(scope, taskData$)

  // ---- Groups and rows
  const groupByElements$ = scope.ComputedObservableValue([listElements$, settings$], (elements, { groupBy = [] }) =>
    groupBy.flatMap(uuid => elements.find(element => element.uuid === uuid && canGroupBy(element)) ?? []),
  )
  const decimalFormat$ = scope.ComputedObservableValue(() => reader$.getValue().settings.decimalFormat)
  const groups$ = scope.ComputedObservableValue([entries.entries$, groupByElements$, decimalFormat$], (entries, elements, decimalFormat) =>
    groupEntries(entries, {
      elements,
      users: elements.length ? peopleIn(entries, elements) : [],
      decimalFormat,
      texts: { noValue: ({ name }) => text('NO_VALUE_FOR_ELEMENT', { element: name }), untitled: () => text('UNTITLED') },
    }),
  )
  const bodyRows$ = scope.ComputedObservableValue([groups$, listElements$, settings$], (groups, listElements, { collapsedGroupKeys }) =>
    buildBodyRows({ groups, listElements, collapsedGroupKeys: new Set(collapsedGroupKeys), heights, hierarchy: null, offerInlineCreationOfEntries: true }),
  )
  const edge = (key: string, type: 'headerRow' | 'footerRow'): TableViewRow => ({
    key,
    type,
    height: heights.header,
    groupKey: rootGroupKey,
    groupIsRoot: true,
    groupParentKeys: [],
  })
  const [header, footer] = [edge('header', 'headerRow'), edge('footer', 'footerRow')]
  const rows$ = ObservableValue<readonly TableViewRow[]>([header, footer])

  // ---- Columns
  const viewport = { viewportWidth$: ObservableValue(0), viewportHeight$: ObservableValue(0) }
  const columns$ = scope.ComputedObservableValue([listElements$, settings$], (elements, settings) =>
    buildColumns(listId, elements, settings, tavrikIsOnMobilePhone),
  )
  const frozenColumnCount$ = scope.ComputedObservableValue([columns$, settings$, viewport.viewportWidth$], countFrozenColumns)

  const scroller = scope.service('VirtualScrollerLogic')({
    ...viewport,
    columnWidth$: ObservableValue<number | undefined>(150),
    columnWidths$: scope.ComputedObservableValue(() => columns$.getValue().map(({ width }) => width)),
    columnCount$: scope.ComputedObservableValue(() => columns$.getValue().length),
    rowHeight$: ObservableValue<number | undefined>(heights.entry),
    rowHeights$: scope.ComputedObservableValue(() => rows$.getValue().map(({ height }) => height)),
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
  function showRows(next: readonly TableViewRow[]): void {
    const before = peek(rows$)
    const top = peek(scroller.scrollTop$)
    const firstInSight = scroller.getRowIndex(top + heights.header) ?? 1
    const anchor = peek(editedRowKey$) ?? (top > 0 ? before[firstInSight]?.key : undefined)
    const place = anchor === undefined ? -1 : before.findIndex(({ key }) => key === anchor)
    const distance = scroller.getOffsetY(place) - top
    batch(() => {
      rows$.setValue(next)
      const nextPlace = place < 0 ? -1 : next.findIndex(({ key }) => key === anchor)
      if (nextPlace >= 0) scroller.scrollTop$.setValue(scroller.getOffsetY(nextPlace) - distance)
    })
  }
  scope.own(bodyRows$.stream(bodyRows => showRows([header, ...bodyRows, footer])))

  function scrollIntoView({ rowKey, columnKey }: Cell): void {
    const rowIndex = peek(rows$).findIndex(({ key }) => key === rowKey)
    const columnIndex = peek(columns$).findIndex(({ key }) => key === columnKey)
    const frozenColumnCountLeft = peek(frozenColumnCount$)
    batch(() => {
      scroller.scrollTop$.setValue(
        scroller.getScrollTopForRowToBeInViewport({ rowIndex, frozenRowCountTop: 1, frozenRowCountBottom: 1, padding: margin, minimalMovement: true }),
      )
      if (columnIndex >= frozenColumnCountLeft) {
        scroller.scrollLeft$.setValue(
          scroller.getScrollLeftForColumnToBeInViewport({ columnIndex, frozenColumnCountLeft, padding: margin, minimalMovement: true }),
        )
      }
    })
  }

  function setMainCell(cell: Cell | null): void {
    mainCell$.setValue(cell)
    if (cell) scrollIntoView(cell)
  }
  const neighbourOf = (cell: Cell | null, move: Move) => moveCell(cell, move, peek(rows$), peek(columns$))
  const findEntryRow = (key: string) => peek(rows$).find((row): row is EntryRow => row.type === 'entryRow' && row.key === key)
  const findElement = (key: string) => peek(columns$).find(column => column.key === key)?.element
  /** Until then a row that was just scrolled to is not on the page. */
  const drawn = () => new Promise<void>(resolve => void scope.after(0, resolve))

  async function enterControlEditModeForCell(cell: Cell, initialInput?: string): Promise<void> {
    const [row, listElement] = [findEntryRow(cell.rowKey), findElement(cell.columnKey)]
    if (!row || !listElement) return
    const parameters = { listElement, listEntry: row.entry, reader: peek(reader$) }
    setMainCell(cell)
    if (!canEditInline(parameters)) return
    await drawn()
    const domElement = table?.querySelector<HTMLElement>(`[element-uuid="${listElement.uuid}"][entry-uuid="${row.key}"]`)
    if (!domElement) return
    mainCell$.setValue(null)
    editedRowKey$.setValue(row.key)
    let next: Move = { down: 1 }
    const editing = scope.child('editing')
    editing.own(entries.hold(row.key))
    // Tab goes along the row, Enter down the column; a press elsewhere has chosen its own cell by then.
    editing.listen<KeyboardEvent>(
      domElement,
      'keydown',
      ({ key, shiftKey }) => {
        next = key === 'Tab' ? { along: shiftKey ? -1 : 1, wraps: true } : { down: 1 }
      },
      { capture: true },
    )
    const goOn = (target: Cell | null) => {
      editedRowKey$.setValue(null)
      editing.end()
      if (peek(mainCell$)) return
      setMainCell(target)
      table?.focus({ preventScroll: true })
    }
    try {
      const isNextEntry = (target: Cell | null) =>
        target && (next.along || peek(rows$).findIndex(({ key }) => key === target.rowKey) === peek(rows$).findIndex(({ key }) => key === cell.rowKey) + 1)
      const saving = enterControlEditMode(scope, { ...parameters, domElement, initialInput })
      await saving
      const target = neighbourOf(cell, next)
      goOn(isNextEntry(target) && findEntryRow(target?.rowKey ?? '') ? target : cell)
    } catch {
      goOn(cell)
    }
  }

  async function createEntryAndEnterEditMode(filter: FilterTree | null, elementUUID?: string): Promise<void> {
    const uuid = createUUID()
    const bare = { listId, uuid }
    const values: NewEntry = filter ? await store.entries({ listId }).tryToMatchFilter({ listEntry: bare, filter, userId: undefined }) : {}
    await store.dispatch(store.entry(bare).create({ ...values, sortOrder: 'highest' }))
    const columnKey = elementUUID ?? peek(columns$).find(({ element }) => element)?.key
    if (!columnKey) return
    const stop = ObservableValue.when(
      rows$,
      rows => rows.some(({ key }) => key === uuid),
      () => {
        const cell = { rowKey: uuid, columnKey }
        if (tavrikIsOnMobilePhone) setMainCell(cell)
        else void enterControlEditModeForCell(cell)
      },
    )
    scope.own(stop)
  }

  function saveSettings(settings: GroupSettings): void {
    view.extendSettings(settings)
    void view.save()
  }

  return {
    listId,
    list$,
    view,
    entries,
    selection$,
    reader$,
    taskData$,
    rows$,
    columns$,
    frozenColumnCount$,
    groupByElements$,
    scroller,
    mainCell$,
    editedRowKey$,
    heights,
    attach: directive(nativeScrolling(scope, scroller, viewport), (element: HTMLElement) => {
      table = element
      return undefined
    }),
    itemName: (amount = 1) => nameInSentence(list$.getValue(), amount),
    findEntryRow,
    findElement,
    setMainCell,
    moveMainCell: (move: Move) => setMainCell(neighbourOf(peek(mainCell$), move)),
    enterControlEditModeForCell,
    createEntryAndEnterEditMode,
    createEntryInGroup: (groupKey = rootGroupKey) =>
      createEntryAndEnterEditMode(
        buildFilterForGroup(groupKey, { groups: peek(groups$), listElements: peek(listElements$), filterTree: peek(filterTree$) as never }),
      ),
    toggleAll: () => selection$.setValue(peek(selection$).isAll ? noSelection : everything),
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
      for (const person of (entry[`${uuid}_persons_sort` as `${string}_persons_sort`] ?? []) as { id: number; displayname: string }[])
        people.set(person.id, person)
  }
  return [...people.values()]
}

export type { TableViewColumn }
