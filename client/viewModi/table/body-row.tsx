/*
 * Turns whatever row the scroller hands over into a row of cells, with gaps that stand in for the
 * columns left out. Setup derives from the row and the table's state which cell is marked and
 * whether the row is selected or ticked, and the render function then picks a cell renderer by the
 * row's type. Contents of entry cells come from the field view of the column's element. Adding,
 * folding, selecting and the menu are not handled here: cells and buttons only carry data
 * attributes that name the action, the column and the row.
 */
import type { RefCallback } from 'preact'
import { fieldViewOf } from '#client/controls'
import { component, type Observable, tavrikIsOnMobilePhone, text } from '#client/core'
import { Count, classes, Dot, Icon, TaskCheckbox } from '#client/ui'
import { HiddenLevels, SubentriesToggle } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { Category, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { isDone } from '#shared/tasks/tasks'
import { ColumnSum } from './column-sum'
import { is } from './roles'
import { type EntryRow, type GroupHeaderRow, indentOf, type TableViewRow } from './rows'
import type { ShownColumn, ShownColumns } from './shown-columns'
import type { TableController } from './table-controller'

/**
 * Only cells of such columns are marked as targets onto which people can be dragged.
 */
const takesPeople = ({ elementcategory }: ListElement) => elementcategory === elementcategoriesByName.Persons.id

/** On both sides, as in the kit's table. */
const cellPadding = 20

/**
 * Row, index and columns come as observables because the same component may be given another row
 * while it stays mounted.
 */
interface BodyRowProps {
  row$: Observable<TableViewRow>
  /** Among all rows, the header included. */
  index$: Observable<number>
  columns$: Observable<ShownColumns>
  table: TableController
  placed: RefCallback<HTMLElement>
}

/**
 * One row of the table's body, whichever kind the scroller gives it next. While people scroll it renders for every row
 * that comes into sight.
 */
export const BodyRow = component<BodyRowProps>(
  'tavrikTableViewBodyRow',
  ({ row$, index$, columns$, table$, placed }, scope) => {
    const table = table$.getValue()
    const { cellContext$, taskData$, list$, cells, selection, subentries } = table
    // What reads it goes only with the next render: until then it keeps the entry that was here.
    let last: ListEntry | undefined
    // Stays undefined until the first entry row arrives, despite the cast. Here only the checkbox
    // in a title cell reads it, and title cells with a checkbox exist only in entry rows.
    const entry$ = scope.ComputedObservableValue(() => {
      const row = row$.getValue()
      if (row.type === 'entryRow') last = row.entry
      return last as ListEntry
    })
    // Only the rows that it leaves and enters render anew.
    const mainColumnKey$ = scope.ComputedObservableValue(() => {
      const cell = cells.range$.getValue()
      return cell?.rowKey === row$.getValue().key ? cell.columnKey : undefined
    })
    // A range runs through several rows of a single column, the one of its main cell. With rows 3
    // to 5 in range and the main cell in row 3, rows 4 and 5 have this key but no main column.
    const rangeColumnKey$ = scope.ComputedObservableValue(() =>
      cells.isInRange(row$.getValue().key) ? cells.range$.getValue()?.columnKey : undefined,
    )
    // Other kinds of rows have keys too, but they never count as selected.
    const isSelected$ = scope.ComputedObservableValue(
      () => row$.getValue().type === 'entryRow' && selection.isSelected(row$.getValue().key),
    )
    // A row can be selected without being ticked, but not ticked without being selected: the
    // checkbox follows this, the row's highlight the selection.
    const isTicked$ = scope.ComputedObservableValue(
      () => isSelected$.getValue() && selection.isTicked(row$.getValue().key),
    )
    // One function for the life of the component. Preact calls a ref that changed with null and
    // then with the element again, so a new function in each render would report the row as gone
    // and back.
    const place = (element: HTMLElement | null) => placed(element)
    // The id goes to the main cell alone, so the rest of the range is marked as selected without
    // repeating it.
    const markOf = (columnKey: string) => {
      const isMain = mainColumnKey$.getValue() === columnKey
      const isSelected = isMain || rangeColumnKey$.getValue() === columnKey
      return { ...is.cell(isSelected), id: isMain ? table.mainCellId : undefined }
    }

    // The index counts from 0 and people count from 1, so the first entry shows 1. The checkbox
    // stays out of the tab order and has no handler of its own.
    const renderNumber = ({ entryRowIndex }: EntryRow) => (
      <>
        <Count value={entryRowIndex + 1} />
        <input
          type="checkbox"
          class="ui-check"
          tabIndex={-1}
          checked={isTicked$.getValue()}
          aria-label={String(entryRowIndex + 1)}
          data-action="select"
        />
      </>
    )
    // Nothing at all is rendered while the table has no element for subentries, so titles then
    // start without an inset.
    const renderBranch = (entry: ListEntry) => {
      if (!table.subentriesElement$.getValue()) return null
      return (
        <span
          class="tavrik-table-view__branch"
          style={{ paddingInlineStart: subentries.getInsetForEntry({ listEntry: entry }) }}
        >
          <HiddenLevels subentriesLogic={subentries} entry={entry} />
          {subentries.shouldShowSubentriesToggle(entry) && (
            <SubentriesToggle subentriesLogic={subentries} uuid={entry.uuid} />
          )}
        </span>
      )
    }
    // The checkbox gets entry$ and not the entry, so it follows when the row is given another one.
    // Without task data there is no checkbox, and no title is muted as done.
    const renderTitle = (entry: ListEntry, { element }: ShownColumn) => {
      const taskData = taskData$.getValue()
      const cellContext = cellContext$.getValue()
      return (
        <>
          {renderBranch(entry)}
          {taskData && (
            <TaskCheckbox
              entry$={entry$}
              taskData$={taskData$ as never}
              list$={list$}
              isReadOnly={cellContext.isReadOnly}
            />
          )}
          <span
            class={classes('tavrik-table-view__title', taskData && isDone(entry, taskData) && 'ui-muted')}
            data-cell-text
          >
            {element && fieldViewOf(element).Cell({ entry, element, context: cellContext })}
          </span>
          {Boolean(entry.comment_count) && (
            <span class="ui-meta tavrik-table-view__comments">
              <Icon name="message-circle" />
              {entry.comment_count}
            </span>
          )}
          {/* On phones a finger that rests on the row opens the menu: titles need the room. */}
          {!tavrikIsOnMobilePhone && (
            <button
              type="button"
              class="ui-button ui-button--quiet ui-button--icon ui-button--s tavrik-table-view__more"
              tabIndex={-1}
              aria-label={text('TABLE_VIEW.MORE')}
              data-action="menu"
            >
              <Icon name="dots" />
            </button>
          )}
        </>
      )
    }
    // A column without an element is the one for the row's number. Fields other than the title are
    // told their room: a column of 180 px leaves 160. The title gets none, as it shares its cell
    // with the toggle, the checkbox and the buttons.
    const renderEntryCell = (row: EntryRow, column: ShownColumn) => {
      const { element, key, look, style, width, isTitle } = column
      if (!element) {
        return (
          <div key={key} class={look} style={style} {...is.rowHeader}>
            {renderNumber(row)}
          </div>
        )
      }
      const { entry } = row
      return (
        <div
          key={key}
          class={look}
          style={style}
          {...markOf(key)}
          data-column={key}
          enter-control-edit-mode-on-click=""
          element-uuid={element.uuid}
          entry-uuid={row.key}
          tavrik-user-dnd-target={takesPeople(element) ? '' : undefined}
        >
          {isTitle
            ? renderTitle(entry, column)
            : fieldViewOf(element).Cell({
                entry,
                element,
                context: cellContext$.getValue(),
                room: width - cellPadding,
              })}
        </div>
      )
    }

    // The plus stands in the column without an element and the words in the title column. The
    // remaining cells look empty but carry the same action, so the whole row responds.
    const renderAddCell = ({ key, look, style, element, isTitle }: ShownColumn) => (
      <div key={key} class={look} style={style} {...markOf(key)} data-column={key} data-action="add">
        {!element && <Icon name="plus" />}
        {isTitle && <span class="ui-truncate">{text('TABLE_VIEW.NEW', { name: table.itemName() })}</span>}
      </div>
    )

    // The first column holds the arrow for folding, and the title column the group's name and
    // count. A first column that shows an element holds the name as well. The other columns show
    // sums, but only for groups that have no parent.
    const renderGroupCell = (
      { group, groupTitle, groupIsCollapsed, groupParentKeys }: GroupHeaderRow,
      { key, look, style, element, isTitle, isFirst }: ShownColumn,
    ) => {
      // A group may have several values or none. The first one alone gives the dot its colour, and
      // without a colour there is no dot.
      const [category] = (group.groupElementValueResources ?? []) as Category[]
      const count = countEntries(group)
      return (
        <div
          key={key}
          class={look}
          style={style}
          {...(isFirst ? is.toggleCell(!groupIsCollapsed) : is.cell())}
          data-action="fold"
        >
          {isFirst && <Icon name={groupIsCollapsed ? 'chevron-right' : 'chevron-down'} />}
          {(isTitle || (isFirst && element)) && (
            <>
              {category?.colorHex && <Dot color={category.colorHex} />}
              <span class="ui-table__title ui-truncate" dir="auto">
                {groupTitle}
              </span>
              <Count value={count} />
            </>
          )}
          {element && !isTitle && !isFirst && groupParentKeys.length === 0 && (
            <ColumnSum table={table} element={element} groupKey={group.key} />
          )}
        </div>
      )
    }

    // Keeps the look and style of its column, so the row stays aligned with the others.
    const renderEmptyCell = ({ key, look, style }: ShownColumn) => (
      <div key={key} class={look} style={style} {...is.nothing} />
    )

    // Has to agree with the choice of cells below. Where people may not create entries, the row
    // for adding gets empty cells, and then it must not be announced as a row either.
    const hasCells = ({ type }: TableViewRow) =>
      type === 'entryRow' || type === 'groupHeaderRow' || (type === 'addEntryRow' && table.rights.canCreate$.getValue())
    const renderCell = (row: TableViewRow, column: ShownColumn) => {
      if (row.type === 'entryRow') return renderEntryCell(row, column)
      if (row.type === 'groupHeaderRow') return renderGroupCell(row, column)
      return row.type === 'addEntryRow' && table.rights.canCreate$.getValue()
        ? renderAddCell(column)
        : renderEmptyCell(column)
    }

    // The values are read in here and not during setup, so that a change to one of them renders
    // the row again.
    return () => {
      const row = row$.getValue()
      // The gap before stands at an index among the cells: with index 2 and a width of 300, two
      // cells come first, then 300 px of nothing, then the remaining cells. The gap after closes
      // the row.
      const { before, columns, after } = columns$.getValue()
      // False for an entry row, which gets its own class further down.
      const kind =
        row.type === 'groupHeaderRow'
          ? 'ui-table__row--group'
          : row.type === 'addEntryRow'
            ? row.groupIsRoot
              ? 'tavrik-table-view__add'
              : 'ui-table__row--add'
            : row.type === 'spacerRow' && 'tavrik-table-view__spacer'
      // False at a width of 0, which Preact renders as nothing.
      const gap = (width: number, key: string) =>
        width > 0 && <div key={key} class="tavrik-table-view__gap" style={{ width: `${width}px` }} {...is.nothing} />
      // Only entry rows say whether they are selected. The others pass undefined, which is not the
      // same as not being selected. An indent of 0 sets no style.
      return (
        <div
          ref={place}
          class={classes(
            'ui-table__row ui-virtual-rows__row tavrik-table-view-body-row',
            kind,
            row.type === 'entryRow' && 'tavrik-table-view__body-entry-row',
            isSelected$.getValue() && 'tavrik-table-view-body-row--selected',
          )}
          style={indentOf(row) ? { '--tavrik-indent': `${indentOf(row)}px` } : undefined}
          {...(hasCells(row)
            ? is.row(index$.getValue(), row.type === 'entryRow' ? isSelected$.getValue() : undefined)
            : is.nothing)}
          data-key={row.key}
          data-onboarding-anchor-id={row.type === 'addEntryRow' ? 'tavrik-table-view:add-entry' : undefined}
        >
          {columns.flatMap((column, index) => [
            index === before.index && gap(before.width, 'before'),
            renderCell(row, column),
          ])}
          {gap(after, 'after')}
        </div>
      )
    }
  },
)

/**
 * A group with its own list of entries counts just that list, and an empty list gives 0 without a
 * look at the subgroups. Otherwise the subgroups are added up at every depth: two with 3 and 2
 * entries make 5, and a group with neither makes 0.
 */
const countEntries = ({ topLevelEntries, subGroups = [] }: GroupHeaderRow['group']): number =>
  topLevelEntries?.length ?? subGroups.reduce((sum, group) => sum + countEntries(group), 0)
