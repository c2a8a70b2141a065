import './table-view.css'
import { assignPerson, CellEditor, followPermission } from '#client/controls'
import {
  component,
  directive,
  ignoreCancel,
  peek,
  restingPress,
  ServicesContext,
  tavrikIsOnMobile,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { describeEmptySearch, getLoneSearch } from '#client/filters'
import {
  choiceOf,
  type ListViewProps,
  type OpenEntries,
  offerEntryCommands,
  openListEntries,
  withoutDialogs,
} from '#client/lists'
import { Button, classes, Empty, Loaded, MenuDialog, type MenuItems, NothingFound, VirtualRows } from '#client/ui'
import { type CellAddress, foldAllItems } from '#client/viewModi/framework'
import type { EntryReference, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { User } from '#contract/users'
import { isListDatabase } from '#shared/lists/resource-types'
import type { BesideColumns, TableContext } from './beside'
import { BodyRow } from './body-row'
import { withClipboard } from './clipboard'
import { columnDragging } from './column-dragging'
import { ColumnHeader } from './column-header'
import { ColumnSum } from './column-sum'
import { fieldCreation } from './field-creation'
import { FrozenEdgeGrip, makeFrozenEdge } from './frozen-edge'
import { resizable } from './resizing'
import { is } from './roles'
import { rowDragging } from './row-dragging'
import { type ShownColumn, showColumns } from './shown-columns'
import { makeTableController } from './table-controller'

/** The entries of a list as rows, its fields as columns. */
export const TableView = component<ListViewProps>('tavrikTableView', ({ context$ }, scope) => {
  const context = peek(context$)
  const entries = openListEntries(scope, context)
  return () => <Loaded of={entries.loading}>{() => <Table context={context} entries={entries} />}</Loaded>
})

interface TableProps {
  context: TableContext
  entries: OpenEntries
  beside?: BesideColumns
}

export const Table = component<TableProps>('tavrikTable', ({ context$, entries$, beside$ }, scope) => {
  const beside = peek(beside$)
  const context = peek(context$)
  const { list$, listElements$, filterTree$, commands } = context
  const injector = scope.find(ServicesContext)
  const table = makeTableController(
    scope,
    { ...context, rights: withoutDialogs(scope, context) },
    peek(entries$),
    beside,
  )
  const { scroller, rows$, cells, selection, entries } = table
  const { canCreate$, canEdit$, canArchive$ } = context.rights
  const canType$ = table.rights.canCreate$
  const columns$ = showColumns(scope, table)
  const dialogs = scope.service('TavrikUiDialogService')
  const rows = rowDragging(scope, table)
  const edge = makeFrozenEdge(scope, table)
  const findCreateField = fieldCreation(scope, table)
  /** Whoever begins a database has fields of their own in mind. */
  const mayAddFields$ = isListDatabase(peek(list$))
    ? followPermission(scope, peek(list$), 'createListElements')
    : undefined
  let lastSelected: string | undefined
  commands.onCreateEntry(() => table.createEntry(), beside?.valuesOfNewEntry)

  // ---- What a press means
  const cellAt = (target: Element): CellAddress | undefined => {
    const columnKey = target.closest<HTMLElement>('[data-column]')?.dataset.column
    const rowKey = target.closest<HTMLElement>('[data-key]')?.dataset.key
    return columnKey && rowKey ? { rowKey, columnKey } : undefined
  }
  const select = (rowKey: string, isRange: boolean) => {
    const rows = peek(rows$)
    const [from, to] = [rows.placeOf(lastSelected ?? rowKey), rows.placeOf(rowKey)].sort(
      (one, other) => one - other,
    ) as [number, number]
    const between = Array.from({ length: to - from + 1 }, (_, index) => rows.at(from + index)).flatMap(row =>
      row?.type === 'entryRow' ? row.key : [],
    )
    // All of a range become the same: what is selected between its ends already leaves only where nothing is missing.
    const isSelecting =
      !selection.isTicked(rowKey) ||
      (lastSelected !== undefined && selection.isTicked(lastSelected) && !between.every(key => selection.isTicked(key)))
    const changing = between.filter(key => key !== lastSelected && selection.isTicked(key) !== isSelecting)
    selection.tick(...(isRange && from >= 0 ? changing : [rowKey]))
    lastSelected = rowKey
  }
  const openMenu = (rowKey: string, toggleElement: Element) => {
    const row = cells.findRow(rowKey)
    if (row?.type === 'groupHeaderRow') {
      const items = () => foldAllItems(table.openAll, table.closeAll)
      return void dialogs.show(MenuDialog, { items, heading: row.groupTitle }, { toggleElement })
    }
    if (row?.type !== 'entryRow') return
    const choose = () =>
      choiceOf({
        list: peek(list$),
        listElements: peek(listElements$),
        listEntry: row.entry,
        rights: { canCreate: peek(canCreate$), canEdit: peek(canEdit$), canArchive: peek(canArchive$) },
      })
    const items = (): MenuItems => [
      commands.openEntry && {
        title: text('TABLE_VIEW.OPEN'),
        icon: 'arrows-diagonal',
        onPress: () => commands.openEntry?.(row.entry),
      },
      { title: text('TABLE_VIEW.SELECT'), icon: 'square-check', onPress: () => select(rowKey, false) },
      // In a tree it would not come below this one, but at the end of all.
      canType$.getValue() &&
        !table.isInTree() && {
          title: text('TABLE_VIEW.ADD_BELOW', { name: table.itemName() }),
          icon: 'plus',
          onPress: () => table.createEntry(row.groupKey),
        },
      'line',
      ...(injector ? offerEntryCommands(choose, injector, ['duplicate', 'move', 'copyToList']) : []),
      'line',
      canArchive$.getValue() && {
        title: text('TABLE_VIEW.ARCHIVE'),
        icon: 'archive',
        isDanger: true,
        keys: 'Del',
        onPress: () => void commands.archive([row.entry]),
      },
    ]
    void dialogs.show(MenuDialog, { items, heading: row.entry.displayString || table.itemName() }, { toggleElement })
  }

  async function openReference({ listId, uuid }: EntryReference): Promise<void> {
    const list = await scope.service('WorkspacesAndListsLiveCache').getList({ id: listId })
    await scope
      .service('EntryService')
      .openEntryModal({ list, listEntry: { listId, uuid } as ListEntry, reloadListEntry: true })
  }
  /** Files open in place; so do linked entries for those who may only read. */
  function openPressed(target: Element, { rowKey, columnKey }: CellAddress): boolean {
    const row = cells.findRow(rowKey)
    const element = cells.findElement(columnKey)
    if (row?.type !== 'entryRow' || !element) return false
    const fileUuid = target.closest<HTMLElement>('[data-file]')?.dataset.file
    const file = (row.entry[`${element.uuid}_filesData`] as StoredFile[] | null | undefined)?.find(
      ({ uuid }) => uuid === fileUuid,
    )
    if (file) void scope.service('TavrikFileService').openPreviewForElement({ entry: row.entry, element, file })
    if (file || canEdit$.getValue()) return file !== undefined
    const entryUuid = target.closest('[list-entry-uuid]')?.getAttribute('list-entry-uuid')
    const reference = row.entry[`${element.uuid}_references_sort`]?.find(({ uuid }) => uuid === entryUuid)
    if (reference) void openReference(reference).catch(ignoreCancel)
    return reference !== undefined
  }

  /** As on any other line of a phone. A new entry is chosen already: there a tap begins to write. */
  function openByTitle({ rowKey, columnKey }: CellAddress): boolean {
    const row = cells.findRow(rowKey)
    const chosen = peek(cells.range$)
    const isChosen = chosen?.rowKey === rowKey && chosen.columnKey === columnKey
    if (row?.type !== 'entryRow' || isChosen || !commands.openEntry || !cells.findElement(columnKey)?.isPrimary)
      return false
    commands.openEntry(row.entry)
    return true
  }

  const press = (event: MouseEvent) => {
    const target = event.target as Element
    const rowKey = target.closest<HTMLElement>('[data-key]')?.dataset.key
    if (!rowKey || scope.service('TavrikGlobalEventService').didCursorMoveDuringLastClick()) return
    const action = target.closest<HTMLElement>('[data-action]')?.dataset.action
    if (action === 'select') {
      select(rowKey, event.shiftKey)
      // The browser has ticked or emptied the box by itself, also where its row stays as it was.
      ;(target as HTMLInputElement).checked = selection.isTicked(rowKey)
      return
    }
    if (action === 'menu') return openMenu(rowKey, target.closest('button') as Element)
    if (action === 'fold') return table.toggleGroup(rowKey)
    if (action === 'add' && !canType$.getValue()) return
    // Phones have no boxes to tick: the first entry is chosen in its menu, and a tap adds the next.
    if (tavrikIsOnMobilePhone && selection.count() && cells.findRow(rowKey)?.type === 'entryRow')
      return select(rowKey, false)
    const cell = cellAt(target)
    if (cell && !event.shiftKey && openPressed(target, cell)) return
    if (!cell || target.closest('a, button, input')) return
    if (tavrikIsOnMobilePhone && openByTitle(cell)) return
    cells.press(cell, event.shiftKey)
  }
  const assign = ({ target, detail }: CustomEvent<User>) => {
    const cell = cellAt(target as Element)
    const row = cell && cells.findRow(cell.rowKey)
    const element = cell && cells.findElement(cell.columnKey)
    if (row?.type === 'entryRow' && element)
      assignPerson({ entry: row.entry, element, context: peek(table.cellContext$) }, detail.id)
  }
  /** Asked for by its key, it comes from the field in which the selected cell waits for keys. */
  const openContextMenu = (event: MouseEvent) => {
    // Fingers have their own way, since not all browsers tell of one that rests.
    if (tavrikIsOnMobile && event.type === 'contextmenu' && (event as PointerEvent).pointerType === 'touch') return
    const target = event.target as Element
    const isByKey = target.matches('[data-takes-no-text]')
    const place = isByKey ? document.getElementById(table.mainCellId) : target.closest('[data-key] [role=gridcell]')
    const rowKey = place?.closest<HTMLElement>('[data-key]')?.dataset.key
    if (!place || !rowKey || target.closest('a, input:not([data-takes-no-text], [type=checkbox])')) return
    event.preventDefault()
    openMenu(rowKey, place)
  }

  const pressKey = (event: KeyboardEvent) => {
    const isAtCell = (event.target as Element).matches('.tavrik-cell-editor > input')
    if (!isAtCell || event.defaultPrevented || !cells.pressKey(event)) return
    event.preventDefault()
    event.stopPropagation()
  }
  /** From anywhere on the page an arrow key leads to the first cell, or on from the selected one. */
  const { getHandlerForEvent } = scope.service('TavrikGlobalEventService')
  const enterByArrow = (event: KeyboardEvent) => {
    const { key, target, ctrlKey, metaKey, altKey, shiftKey, defaultPrevented } = event
    if (!key.startsWith('Arrow') || ctrlKey || metaKey || altKey || shiftKey || defaultPrevented) return
    // Fields and dialogs keep their arrows.
    const isInField = (target as Element).closest('input, textarea, select, [contenteditable]')
    if (!isInField && !getHandlerForEvent(event) && cells.pressKey(event)) event.preventDefault()
  }
  scope.listen<KeyboardEvent>(document, 'keydown', enterByArrow)
  /** The arrow keys lead to every cell. What can be pressed in there would be hundreds of further stops. */
  const passRows = ({ key, currentTarget }: KeyboardEvent) => {
    if (key !== 'Tab') return
    const body = (currentTarget as Element).querySelector('.ui-virtual-rows')
    body?.toggleAttribute('inert', true)
    scope.after(0, () => body?.toggleAttribute('inert', false))
  }
  const attach = directive<HTMLElement>(
    element => table.attach(element),
    resizable(scope, table),
    edge.watch,
    columnDragging(scope, table),
    element => rows.join(scope, table.draggedRows, undefined)(element),
    withClipboard(scope, table),
    table.holdTicked,
    element => scope.listen(element, 'click', press),
    element => scope.listen(element, 'keydown', pressKey),
    element => scope.listen(element, 'keydown', passRows, { capture: true }),
    element => scope.listen(element, 'contextmenu', openContextMenu),
    restingPress(scope, openContextMenu),
    element => scope.listen(element, 'tavrik-assign-user', assign as never),
  )
  const renderFooterCell = ({ key, look, style, isTitle, element }: ShownColumn) => {
    const count = entries.entries$.getValue().length
    return (
      <div key={key} class={look} style={style} {...is.cell()}>
        {isTitle && (
          <span class="ui-truncate" dir="auto">
            {entries.isLoadingMore$.getValue() ? text('TABLE_VIEW.LOADING_MORE') : table.countEntries(count)}
          </span>
        )}
        {element && !isTitle && <ColumnSum table={table} element={element} />}
      </div>
    )
  }

  /** Below the header, where the first row would be. */
  const renderNothing = () => {
    const hidden = entries.total$.getValue()
    const search = getLoneSearch(filterTree$.getValue())
    if (hidden)
      return (
        <NothingFound
          search={search}
          text={
            search
              ? describeEmptySearch(search)
              : text('TABLE_VIEW.HIDDEN', { count: hidden, name: table.itemName(hidden) })
          }
          onClear={commands.clearFilter}
        />
      )
    const given = beside?.renderNothing()
    if (given) return given
    const createField = mayAddFields$?.getValue() ? findCreateField() : undefined
    return (
      <Empty
        icon="table"
        title={text('TABLE_VIEW.EMPTY.TITLE', { name: table.itemName(2) })}
        text={canType$.getValue() ? text('TABLE_VIEW.EMPTY.TEXT') : undefined}
      >
        {canCreate$.getValue() && (
          <Button icon="plus" onPress={commands.createEntry}>
            {text('TABLE_VIEW.NEW', { name: table.itemName() })}
          </Button>
        )}
        {createField && (
          <Button icon="plus" onPress={createField}>
            {text('VIEWS.NEW_FIELD')}
          </Button>
        )}
      </Empty>
    )
  }

  const renderNewColumn = () => {
    const createField = table.canAddColumn$?.getValue() ? findCreateField() : undefined
    return (
      createField && (
        <div class="ui-table__cell tavrik-table-view__new-column" {...is.cell()}>
          <Button kind="quiet" size="s" icon="plus" label={text('VIEWS.NEW_FIELD')} onPress={createField} />
        </div>
      )
    )
  }

  /** Beyond the edge, by more than a rounding. */
  const goesOn$ = scope.DistinctObservableValue(
    () =>
      !beside &&
      scroller.canvasWidth$.getValue() - scroller.scrollLeft$.getValue() - scroller.viewportWidth$.getValue() > 8,
  )

  return () => {
    const { columns, before, after, widths } = columns$.getValue()
    const gap = (width: number) =>
      width > 0 && <div class="tavrik-table-view__gap" style={{ width: `${width}px` }} {...is.nothing} />
    return (
      <div
        class={classes(
          'tavrik-table-view',
          !cells.range$.getValue() && 'tavrik-table-view--without-cell',
          goesOn$.getValue() && 'tavrik-table-view--goes-on',
        )}
      >
        {/* biome-ignore lint/a11y/useSemanticElements: a table element would place its rows itself */}
        <div
          ref={attach}
          class="tavrik-table-view__grid ui-table ui-scroll"
          role="grid"
          tabIndex={-1}
          aria-label={list$.getValue().name}
          aria-rowcount={rows$.getValue().length}
          aria-colcount={table.columns$.getValue().length}
          aria-multiselectable="true"
        >
          <div class="tavrik-table-view__canvas" style={widths} {...is.nothing}>
            <div class="tavrik-table-view__editor" {...is.row()}>
              <div class="tavrik-table-view__editor" {...is.cell()}>
                <CellEditor
                  typing={cells.typing as never}
                  place$={cells.place$}
                  label={list$.getValue().name}
                  cellId={cells.range$.getValue() ? table.mainCellId : undefined}
                />
              </div>
            </div>
            <div class="ui-table__row ui-table__row--header" {...is.row(0)}>
              {columns.flatMap((column, index) => [
                index === before.index && gap(before.width),
                <ColumnHeader key={column.key} column$={column as never} table={table} />,
              ])}
              {gap(after)}
              {renderNewColumn()}
            </div>
            <VirtualRows scroller={scroller} rows$={rows$} frozenRowCountTop={1} frozenRowCountBottom={1}>
              {(row$, placed, index$) => (
                <BodyRow row$={row$} index$={index$} columns$={columns$} table={table} placed={placed} />
              )}
            </VirtualRows>
            {beside && <div class="tavrik-table-view__beside">{beside.renderBody(table)}</div>}
            {beside && (
              <div class="tavrik-table-view__beside tavrik-table-view__beside--header">
                {beside.renderHeader(table)}
              </div>
            )}
            {entries.entries$.getValue().length === 0 && (
              <div class="tavrik-table-view__nothing" style={{ width: `${scroller.viewportWidth$.getValue()}px` }}>
                {renderNothing()}
              </div>
            )}
            <div
              class="ui-table__row ui-table__row--footer tavrik-table-view__footer"
              {...is.row(rows$.getValue().length - 1)}
            >
              {columns.flatMap((column, index) => [
                index === before.index && gap(before.width),
                renderFooterCell(column),
              ])}
              {gap(after)}
            </div>
          </div>
        </div>
        <FrozenEdgeGrip edge={edge} />
      </div>
    )
  }
})
