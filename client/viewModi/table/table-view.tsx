import './table-view.css'
import type { TargetedKeyboardEvent, TargetedMouseEvent } from 'preact'
import { fieldViewOf } from '#client/controls'
import { component, directive, getLanguage, peek, text } from '#client/core'
import { type ListViewProps, type OpenEntries, openListEntries } from '#client/lists'
import { Button, Empty, Loaded, MenuDialog, type MenuItems, NothingFound, VirtualRows } from '#client/ui'
import { BodyRow } from './body-row'
import type { Cell, Move } from './cell-moves'
import { ColumnHeader } from './column-header'
import { resizable } from './resizing'
import { is } from './roles'
import { type ShownColumn, showColumns } from './shown-columns'
import { makeTableController } from './table-controller'

const page = 12
const moves: Readonly<Record<string, Move>> = {
  ArrowDown: { down: 1 },
  ArrowUp: { down: -1 },
  PageDown: { down: page },
  PageUp: { down: -page },
  Home: { along: Number.NEGATIVE_INFINITY },
  End: { along: Number.POSITIVE_INFINITY },
}

/** The entries of a list as rows, its fields as columns. */
export const TableView = component<ListViewProps>('tavrikTableView', ({ context$ }, scope) => {
  const context = peek(context$)
  const entries = openListEntries(scope, context)
  return () => <Loaded of={entries.loading}>{() => <Table context={context} entries={entries} />}</Loaded>
})

interface TableProps extends ListViewProps {
  entries: OpenEntries
}

const Table = component<TableProps>('tavrikTable', ({ context$, entries$ }, scope) => {
  const { list$, commands } = peek(context$)
  const table = makeTableController(scope, peek(context$), peek(entries$))
  const { scroller, rows$, mainCell$, selection, entries } = table
  const { canCreate$, canEdit$, canArchive$ } = table.rights
  const columns$ = showColumns(scope, table)
  const attach = directive((element: HTMLElement) => table.attach(element), resizable(scope, table))
  const dialogs = scope.service('TavrikUiDialogService')
  let lastSelected: string | undefined
  commands.onCreateEntry(() => void table.createEntryInGroup())

  // ---- What a press means
  const cellAt = (target: Element): Cell | undefined => {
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
    selection.toggle(...(isRange && from >= 0 ? between.filter(key => key !== lastSelected) : [rowKey]))
    lastSelected = rowKey
  }
  const openMenu = (rowKey: string, toggleElement: Element) => {
    const row = table.findEntryRow(rowKey)
    if (!row) return
    const items = (): MenuItems => [
      commands.openEntry && {
        title: text('TABLE_VIEW.OPEN'),
        icon: 'arrows-diagonal',
        onPress: () => commands.openEntry?.(row.entry),
      },
      { title: text('TABLE_VIEW.SELECT'), icon: 'square-check', onPress: () => select(rowKey, false) },
      canCreate$.getValue() && {
        title: text('TABLE_VIEW.ADD_BELOW', { name: table.itemName() }),
        icon: 'plus',
        onPress: () => void table.createEntryInGroup(row.groupKey),
      },
      'line',
      canArchive$.getValue() && {
        title: text('TABLE_VIEW.ARCHIVE'),
        icon: 'archive',
        isDanger: true,
        keys: 'Del',
        onPress: () => void commands.archive([row.entry]),
      },
    ]
    dialogs
      .show(MenuDialog, { items, heading: row.entry.displayString || table.itemName() }, { toggleElement })
      .catch(() => {})
  }

  const press = (event: TargetedMouseEvent<HTMLElement>) => {
    const target = event.target as Element
    const rowKey = target.closest<HTMLElement>('[data-key]')?.dataset.key
    if (!rowKey || scope.service('TavrikGlobalEventService').didCursorMoveDuringLastClick()) return
    const action = target.closest<HTMLElement>('[data-action]')?.dataset.action
    if (action === 'select') return select(rowKey, event.shiftKey)
    if (action === 'menu') return openMenu(rowKey, target.closest('button') as Element)
    if (action === 'fold') return table.toggleGroup(rowKey)
    if (action === 'add') return void table.createEntryInGroup(table.findRow(rowKey)?.groupKey)
    const cell = cellAt(target)
    if (cell && !target.closest('a, button, input')) void table.enterControlEditModeForCell(cell)
  }
  const openContextMenu = (event: TargetedMouseEvent<HTMLElement>) => {
    const place = (event.target as Element).closest('[role=gridcell]') ?? document.getElementById(table.mainCellId)
    const rowKey = place?.closest<HTMLElement>('[data-key]')?.dataset.key
    if (!place || !rowKey || (event.target as Element).closest('a, input')) return
    event.preventDefault()
    openMenu(rowKey, place)
  }

  // ---- What a key means
  const changeCell = ({ rowKey, columnKey }: Cell, initialInput?: string) => {
    const [row, element] = [table.findEntryRow(rowKey), table.findElement(columnKey)]
    if (!row) return void table.createEntryInGroup(table.findRow(rowKey)?.groupKey)
    if (!peek(canEdit$)) return
    const { cellContext$ } = table
    const toggled =
      element &&
      initialInput === undefined &&
      fieldViewOf(element).toggle?.({ entry: row.entry, element, context: peek(cellContext$) })
    if (toggled) peek(cellContext$).save(row.entry, toggled)
    else void table.enterControlEditModeForCell({ rowKey, columnKey }, initialInput)
  }
  const pressKey = (event: TargetedKeyboardEvent<HTMLElement>) => {
    if (event.target !== event.currentTarget || event.isComposing) return
    const cell = peek(mainCell$)
    const { key } = event
    const isCommand = event.ctrlKey || event.metaKey
    const isFromRight = getComputedStyle(event.currentTarget).direction === 'rtl'
    const along = { ArrowRight: isFromRight ? -1 : 1, ArrowLeft: isFromRight ? 1 : -1 }[key]
    const move = along ? { along: along * (isCommand ? Number.POSITIVE_INFINITY : 1) } : moves[key]
    const isHandled = () => {
      if (move) table.moveMainCell(isCommand && move.down ? { down: move.down * Number.POSITIVE_INFINITY } : move)
      else if (isCommand && key.toLowerCase() === 'a') table.toggleAll()
      else if (isCommand || event.altKey || !cell) return false
      else if (key === 'Enter' || key === 'F2') changeCell(cell)
      else if (key === ' ') event.shiftKey ? select(cell.rowKey, false) : changeCell(cell)
      else if (key === 'Delete' || key === 'Backspace') archiveSelected(cell)
      else if (key === 'Escape') table.setMainCell(null)
      else if (key.length === 1) changeCell(cell, key)
      else return false
      return true
    }
    if (!isHandled()) return
    event.preventDefault()
    event.stopPropagation()
  }
  const archiveSelected = ({ rowKey }: Cell) => {
    const entry = table.findEntryRow(rowKey)?.entry
    if (!entry || !peek(canArchive$)) return
    table.moveMainCell({ down: 1 })
    void commands.archive([entry])
  }
  /** Who comes with the keyboard stands on a cell at once. A press chooses its own. */
  const begin = ({ currentTarget }: FocusEvent) => {
    const isByKeyboard = (currentTarget as Element).matches(':focus-visible')
    if (isByKeyboard && !peek(mainCell$) && !peek(table.editedRowKey$)) table.enterFirstCellInSight()
  }
  const drawFooterCell = ({ key, look, style, isTitle }: ShownColumn) => {
    const count = entries.entries$.getValue().length
    return (
      <div key={key} class={look} style={style} {...is.cell()}>
        {isTitle && (
          <span class="ui-truncate" dir="auto">
            {entries.isLoadingMore$.getValue()
              ? text('TABLE_VIEW.LOADING_MORE')
              : `${count.toLocaleString(getLanguage())} ${table.itemName(count)}`}
          </span>
        )}
      </div>
    )
  }

  /** Below the header, where the first row would be. */
  const drawNothing = () => {
    const hidden = entries.total$.getValue()
    if (hidden)
      return (
        <NothingFound
          text={text('TABLE_VIEW.HIDDEN', { count: hidden, name: table.itemName(hidden) })}
          onClear={commands.clearFilter}
        />
      )
    return (
      <Empty
        icon="table"
        title={text('TABLE_VIEW.EMPTY.TITLE', { name: table.itemName(2) })}
        text={text('TABLE_VIEW.EMPTY.TEXT')}
      >
        {canCreate$.getValue() && (
          <Button icon="plus" onPress={() => void table.createEntryInGroup()}>
            {text('TABLE_VIEW.NEW', { name: table.itemName() })}
          </Button>
        )}
      </Empty>
    )
  }

  return () => {
    const { columns, before, after } = columns$.getValue()
    const gap = (width: number) =>
      width > 0 && <div class="tavrik-table-view__gap" style={{ width: `${width}px` }} {...is.nothing} />
    return (
      // biome-ignore lint/a11y/useSemanticElements: a table element would place its rows itself
      <div
        ref={attach}
        class="tavrik-table-view ui-table ui-scroll"
        role="grid"
        tabIndex={0}
        aria-label={list$.getValue().name}
        aria-rowcount={rows$.getValue().length}
        aria-colcount={table.columns$.getValue().length}
        aria-multiselectable="true"
        aria-activedescendant={mainCell$.getValue() ? table.mainCellId : undefined}
        onClick={press}
        onContextMenu={openContextMenu}
        onKeyDown={pressKey}
        onFocus={begin}
      >
        <div class="tavrik-table-view__canvas" {...is.nothing}>
          <VirtualRows scroller={scroller} rows$={rows$} frozenRowCountTop={1} frozenRowCountBottom={1}>
            {(row$, placed) => <BodyRow row$={row$} columns$={columns$} table={table} placed={placed} />}
          </VirtualRows>
          <div class="ui-table__row ui-table__row--header" {...is.row()}>
            {columns.flatMap((column, index) => [
              index === before.index && gap(before.width),
              <ColumnHeader key={column.key} column$={column as never} table={table} />,
            ])}
            {gap(after)}
          </div>
          {entries.entries$.getValue().length === 0 && (
            <div class="tavrik-table-view__nothing" style={{ width: `${scroller.viewportWidth$.getValue()}px` }}>
              {drawNothing()}
            </div>
          )}
          <div class="ui-table__row ui-table__row--footer tavrik-table-view__footer" {...is.row()}>
            {columns.flatMap((column, index) => [index === before.index && gap(before.width), drawFooterCell(column)])}
            {gap(after)}
          </div>
        </div>
      </div>
    )
  }
})
