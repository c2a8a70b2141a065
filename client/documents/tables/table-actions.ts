/** What can be done with the selected row or column, from their grips and from the toolbar. */
import type { Editor } from '@tiptap/core'
import { type TextKey, text } from '#client/core'
import type { IconName, MenuItems } from '#client/ui'
import type { Grip } from './table-extension'

type TableCommand =
  | 'addRowBefore'
  | 'addRowAfter'
  | 'deleteRow'
  | 'toggleHeaderRow'
  | 'addColumnBefore'
  | 'addColumnAfter'
  | 'deleteColumn'
  | 'deleteTable'

interface TableAction {
  title: TextKey
  icon: IconName
  command: TableCommand
  isDanger?: boolean
}

const deleteTable: TableAction = {
  title: 'RICH_TEXT_EDITOR.TABLE_TOOLS.DELETE_TABLE',
  icon: 'table-off',
  command: 'deleteTable',
  isDanger: true,
}
export const rowActions = {
  insertAbove: { title: 'RICH_TEXT_EDITOR.TABLE_TOOLS.ROW_ABOVE', icon: 'row-insert-top', command: 'addRowBefore' },
  insertBelow: { title: 'RICH_TEXT_EDITOR.TABLE_TOOLS.ROW_BELOW', icon: 'row-insert-bottom', command: 'addRowAfter' },
  toggleHeader: { title: 'DOCUMENT.HEADER_ROW', icon: 'table-row', command: 'toggleHeaderRow' },
  delete: { title: 'RICH_TEXT_EDITOR.TABLE_TOOLS.DELETE_ROW', icon: 'row-remove', command: 'deleteRow' },
  deleteTable,
} as const satisfies Record<string, TableAction>
export const columnActions = {
  insertLeft: {
    title: 'RICH_TEXT_EDITOR.TABLE_TOOLS.COLUMN_LEFT',
    icon: 'column-insert-left',
    command: 'addColumnBefore',
  },
  insertRight: {
    title: 'RICH_TEXT_EDITOR.TABLE_TOOLS.COLUMN_RIGHT',
    icon: 'column-insert-right',
    command: 'addColumnAfter',
  },
  delete: { title: 'RICH_TEXT_EDITOR.TABLE_TOOLS.DELETE_COLUMN', icon: 'column-remove', command: 'deleteColumn' },
  deleteTable,
} as const satisfies Record<string, TableAction>

export function runAction(editor: Editor, { command }: TableAction): void {
  editor.view.focus()
  editor.chain()[command]().run()
}

const itemsOf = (editor: Editor, actions: readonly TableAction[]): MenuItems =>
  actions.map(action => ({
    title: text(action.title),
    icon: action.icon,
    isDanger: action.isDanger,
    onPress: () => runAction(editor, action),
  }))

/** The header is that of the first row. */
export function itemsForGrip(editor: Editor, kind: Grip, isFirst: boolean): MenuItems {
  const { toggleHeader, ...others } = rowActions
  const ofRow = isFirst ? Object.values(rowActions) : Object.values(others)
  return itemsOf(editor, kind === 'row' ? ofRow : Object.values(columnActions))
}

/** Where there are no grips, and for the keyboard. */
export function itemsInTable(editor: Editor): MenuItems {
  const { deleteTable: _, ...ofRow } = rowActions
  return [...itemsOf(editor, Object.values(ofRow)), 'line', ...itemsOf(editor, Object.values(columnActions))]
}
