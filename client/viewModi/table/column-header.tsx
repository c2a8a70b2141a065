/*
 * Draws one header cell of the table. A column without a field becomes the checkbox for all rows;
 * a column with one becomes a button with its icon, name and sort arrow. Pressing the button runs
 * openColumn, which hands the entries from columnMenu to the field's own dialog where there is
 * one, else to a plain menu. Entries that lead to a further menu come back through openMenu, which
 * ties it to the same button. Both openMenu and column dragging find the cell by its data-header
 * attribute.
 */
import { fieldViewOf } from '#client/controls'
import { component, type Observable, peek, text } from '#client/core'
import { showSharedViewToast } from '#client/lists'
import { DialogToggle, findDialog, Icon, iconOf, MenuDialog, type MenuItems, tip } from '#client/ui'
import type { OrderCriterion } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { columnMenu } from './column-menu'
import { fieldCreation } from './field-creation'
import { is } from './roles'
import type { ShownColumn } from './shown-columns'
import type { TableController } from './table-controller'

interface ColumnHeaderProps {
  column$: Observable<ShownColumn>
  /**
   * Given as a plain value, it reaches the setup function as the observable table$.
   */
  table: TableController
}

/** One cell of the header: selects all, or says what its column holds and what can be done with it. */
export const ColumnHeader = component<ColumnHeaderProps>(
  'tavrikTableViewColumnHeader',
  ({ column$, table$ }, scope) => {
    const table = peek(table$)
    const { settings$, selection } = table
    const dialogs = scope.service('TavrikUiDialogService')
    const orderOf = ({ id }: ListElement) =>
      (settings$.getValue().orderBy ?? []).find(
        (criterion: OrderCriterion) => 'elementId' in criterion && criterion.elementId === id,
      )?.direction

    const openMenu = (heading: string, items: () => MenuItems) => {
      // The key of a field's column is the uuid that its cell carries in data-header. Should no
      // such button be in the document, querySelector gives null, which is turned into undefined.
      const toggleElement = document.querySelector(`[data-header="${peek(column$).key}"] button`) ?? undefined
      void dialogs.show(MenuDialog, { items, heading }, { toggleElement })
    }

    const findCreateField = fieldCreation(scope, table)

    /** With the name, the filter and the commands of the field, for whoever has them. */
    const menuOfField = findDialog(scope, 'ListElementHeaderDialog')
    const openColumn = (listElement: ListElement) => {
      const tellOfChange = (saved: Promise<unknown>) => showSharedViewToast(scope, table.view, saved)
      // A function, so that each call reads the column and the right to add fields as they are
      // then, not as they were when the header was set up.
      const items = () => columnMenu(table, peek(column$), { openMenu, tellOfChange, createField: findCreateField() })
      return (
        menuOfField?.({ list: peek(table.list$), listElement, moreItems: items }) ??
        dialogs.createDialog(MenuDialog, { items, heading: listElement.name })
      )
    }

    return () => {
      const column = column$.getValue()
      const { element, look, style } = column
      if (!element) {
        // Whether all are selected matters only once something is ticked: no ticks leave the box
        // empty, some make it indeterminate, all check it.
        const hasTicked = selection.hasTicked()
        return (
          <div class={look} style={style} {...is.columnHeader()}>
            <input
              type="checkbox"
              class="ui-check"
              aria-label={text('TABLE_VIEW.SELECT_ALL')}
              checked={hasTicked && selection.areAllSelected()}
              indeterminate={hasTicked && !selection.areAllSelected()}
              onChange={table.toggleAll}
            />
          </div>
        )
      }
      const direction = orderOf(element)
      return (
        <div class={look} style={style} data-header={element.uuid} {...is.columnHeader(direction)}>
          <DialogToggle opens={() => openColumn(element)}>
            <button type="button" class="tavrik-table-view__heading" {...tip(element.description || undefined)}>
              <span class="tavrik-table-view__name">
                <Icon name={iconOf(fieldViewOf(element).iconClassNames) ?? 'question-mark'} />
                <span class="ui-truncate" dir="auto">
                  {element.name}
                </span>
                {direction && <Icon name={direction === 'asc' ? 'arrow-up' : 'arrow-down'} />}
              </span>
            </button>
          </DialogToggle>
        </div>
      )
    }
  },
)
