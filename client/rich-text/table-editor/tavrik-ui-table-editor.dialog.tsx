import './table-editor.css'
import { isEqual } from 'es-toolkit'
import {
  type ColumnAlignment,
  directive,
  type EditedTable,
  getCaretPositionInElement,
  ObservableValue,
  peek,
  type TextKey,
  text,
} from '#client/core'
import {
  Button,
  classes,
  DialogContent,
  DialogHeader,
  DragHandle,
  decideOnChanges,
  defineDialog,
  dragSet,
  growsWithText,
  type MenuItems,
  MenuToggle,
  SwitchRow,
} from '#client/ui'
import * as changes from './table-changes'

interface TableEditorInput extends Partial<EditedTable> {
  initialCell?: { rowIndex: number; columnIndex: number }
  /** Stores the table while the dialog stays open. */
  onSaveShortcut?: (table: EditedTable) => unknown
  canSave?: boolean
}

const toastMs = 3000
const alignments: readonly [ColumnAlignment, TextKey, 'align-left' | 'align-center' | 'align-right' | 'minus'][] = [
  ['left', 'TABLE_EDITOR.ALIGN_LEFT', 'align-left'],
  ['center', 'TABLE_EDITOR.ALIGN_CENTER', 'align-center'],
  ['right', 'TABLE_EDITOR.ALIGN_RIGHT', 'align-right'],
  [null, 'TABLE_EDITOR.ALIGN_NONE', 'minus'],
]
const steps: Readonly<Record<string, { row: number; column: number; isBack: boolean }>> = {
  ArrowUp: { row: -1, column: 0, isBack: true },
  ArrowDown: { row: 1, column: 0, isBack: false },
  ArrowLeft: { row: 0, column: -1, isBack: true },
  ArrowRight: { row: 0, column: 1, isBack: false },
}

/** Edits a table cell by cell. Knows nothing of the text in which it stands. */
export const TavrikUiTableEditorDialog = defineDialog<TableEditorInput, EditedTable>(
  'TavrikUiTableEditorDialog',
  { title: () => text('TABLE_EDITOR'), windowClassNames: ['tavrik-ui-dialog-window--full-screen'] },
  (input, scope, $dialog) => {
    const events = scope.service('TavrikGlobalEventService')
    const toasts = scope.service('ToastService')
    const opened: EditedTable = {
      rows: input.rows$.getValue()?.length ? (input.rows$.getValue() as string[][]) : [['']],
      headerRow: input.headerRow$.getValue() ?? false,
      columnAlignments: input.columnAlignments$.getValue() ?? [],
    }
    const table$ = ObservableValue(opened)
    let saved = opened
    let isSaving = false
    const hasChanges = () => !isEqual(peek(table$), saved)
    const change = (update: (table: EditedTable) => EditedTable) => table$.setValue(update(peek(table$)))
    scope.own(events.confirmUnsavedChangesBeforeUnload(hasChanges))

    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      const isMistake =
        reasonToClose === $dialog.reasonsToClose.clickOutside || reasonToClose === $dialog.reasonsToClose.escKeyPress
      const isAsked = !isSubmit && isMistake && hasChanges()
      const decision = isAsked && (await decideOnChanges(scope.service('TavrikConfirmService').confirmUnsavedChanges()))
      if (decision === 'stay') return
      if (isSubmit || decision === 'save') resolve(peek(table$))
      else reject()
    })

    async function save(): Promise<void> {
      if (!input.canSave$.getValue()) return $dialog.submit()
      if (isSaving) return undefined
      isSaving = true
      const table = peek(table$)
      try {
        await input.onSaveShortcut(table)
        saved = table
        toasts.create({
          type: 'success',
          message: text('TABLE_SAVE_SUCCESS_MESSAGE'),
          timeout: toastMs,
          showOkayButton: true,
        })
      } catch (error) {
        toasts.create({
          type: 'error',
          message: text('TABLE_SAVE_ERROR_MESSAGE'),
          timeout: toastMs,
          showOkayButton: true,
        })
        throw error
      } finally {
        isSaving = false
      }
    }

    // Wherever the focus is, as long as no other dialog lies above this one.
    const access = 'tavrik-table-editor-dialog-shortcuts'
    const isSave = (event: Event) =>
      event instanceof KeyboardEvent && (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 's'
    scope.own(events.requestExclusiveKeyListenerAccess(access, isSave))
    scope.listen<KeyboardEvent>(document, 'keydown', event => {
      if (!isSave(event) || !events.hasKeyListenerAccess(access, event)) return
      event.preventDefault()
      void save()
    })

    let element: HTMLTableElement | undefined
    const cellAt = (row: number, column: number) =>
      element?.rows[row + 1]?.cells[column + 1]?.querySelector<HTMLElement>('textarea')
    const appear = directive<HTMLTableElement>(table => {
      element = table
      const { rowIndex, columnIndex } = input.initialCell$.getValue() ?? {}
      scope.after(0, () => cellAt(rowIndex ?? 0, columnIndex ?? 0)?.focus())
      return undefined
    })
    function press(event: KeyboardEvent, row: number, column: number): void {
      const hasModifier = event.ctrlKey || event.metaKey
      const step = steps[event.key]
      const field = event.currentTarget as HTMLTextAreaElement
      if (!step || hasModifier || event.shiftKey || event.isComposing) return
      const isAtEdge = getCaretPositionInElement(field) === (step.isBack ? 0 : field.value.length)
      const next = isAtEdge && cellAt(row + step.row, column + step.column)
      if (!next) return
      event.preventDefault()
      next.focus()
    }

    const columnItems = (column: number): MenuItems => [
      ...alignments.map(([alignment, label, icon]) => ({
        title: text(label),
        icon,
        isSelected: (peek(table$).columnAlignments[column] ?? null) === alignment,
        onPress: () => change(table => changes.alignColumn(table, column, alignment)),
      })),
      'line',
      {
        title: text('TABLE_EDITOR.INSERT_LEFT'),
        icon: 'column-insert-left',
        onPress: () => change(table => changes.insertColumn(table, column, 'left')),
      },
      {
        title: text('TABLE_EDITOR.INSERT_RIGHT'),
        icon: 'column-insert-right',
        onPress: () => change(table => changes.insertColumn(table, column, 'right')),
      },
      {
        title: text('TABLE_EDITOR.DUPLICATE'),
        icon: 'copy',
        onPress: () => change(table => changes.duplicateColumn(table, column)),
      },
      {
        title: text('TABLE_EDITOR.CLEAR'),
        icon: 'eraser',
        onPress: () => change(table => changes.clearColumn(table, column)),
      },
      {
        title: text('BUTTONS.DELETE'),
        icon: 'trash',
        isDanger: true,
        onPress: () => change(table => changes.deleteColumn(table, column)),
      },
    ]
    const rowItems = (row: number): MenuItems => [
      row > 0 && {
        title: text('TABLE_EDITOR.MOVE_UP'),
        icon: 'arrow-up',
        onPress: () => change(table => changes.moveRow(table, row, row - 1)),
      },
      row < peek(table$).rows.length - 1 && {
        title: text('TABLE_EDITOR.MOVE_DOWN'),
        icon: 'arrow-down',
        onPress: () => change(table => changes.moveRow(table, row, row + 1)),
      },
      'line',
      {
        title: text('TABLE_EDITOR.INSERT_ABOVE'),
        icon: 'row-insert-top',
        onPress: () => change(table => changes.insertRow(table, row, 'above')),
      },
      {
        title: text('TABLE_EDITOR.INSERT_BELOW'),
        icon: 'row-insert-bottom',
        onPress: () => change(table => changes.insertRow(table, row, 'below')),
      },
      {
        title: text('TABLE_EDITOR.DUPLICATE'),
        icon: 'copy',
        onPress: () => change(table => changes.duplicateRow(table, row)),
      },
      {
        title: text('TABLE_EDITOR.CLEAR'),
        icon: 'eraser',
        onPress: () => change(table => changes.clearRow(table, row)),
      },
      {
        title: text('BUTTONS.DELETE'),
        icon: 'trash',
        isDanger: true,
        onPress: () => change(table => changes.deleteRow(table, row)),
      },
    ]
    const rows$ = scope.ComputedObservableValue(() => table$.getValue().rows)
    const drags = dragSet<string[]>(scope, {
      onDrop: ({ target }) => change(table => ({ ...table, rows: [...target] })),
      axis: 'y',
    })
    const body = drags.join(scope, { items$: rows$ })

    const handle = (label: string, items: () => MenuItems) => (
      <MenuToggle items={items}>
        <Button kind="quiet" size="s" icon="dots" label={label} />
      </MenuToggle>
    )

    return () => {
      const { headerRow, columnAlignments } = table$.getValue()
      const rows = body.shown$.getValue()
      const dragged = drags.dragged$.getValue()
      return (
        <>
          <DialogHeader submit={text('BUTTONS.SAVE')} />
          <DialogContent>
            <SwitchRow
              title={text('TABLE_EDITOR.HEADER_ROW')}
              value={headerRow}
              onChange={isOn => change(table => ({ ...table, headerRow: isOn }))}
            />
            <table class="tavrik-ui-table-editor" ref={appear}>
              <thead>
                <tr>
                  <td />
                  {rows[0]?.map((_, column) => (
                    <td key={column}>
                      {handle(text('TABLE_EDITOR.COLUMN', { number: column + 1 }), () => columnItems(column))}
                    </td>
                  ))}
                  <td>
                    <Button
                      kind="quiet"
                      size="s"
                      icon="plus"
                      label={text('TABLE_EDITOR.ADD_COLUMN')}
                      onPress={() => change(table => changes.insertColumn(table, 0, 'last'))}
                    />
                  </td>
                </tr>
              </thead>
              <tbody ref={body.ref}>
                {rows.map((cells, row) => (
                  <tr
                    key={row}
                    class={classes(
                      headerRow && row === 0 && 'tavrik-ui-table-editor__header-row',
                      cells === dragged && 'tavrik-ui-table-editor_row-selected',
                    )}
                  >
                    <td>
                      <span class="tavrik-ui-table-editor__row-tools">
                        <DragHandle name={text('TABLE_EDITOR.ROW', { number: row + 1 })} />
                        {handle(text('TABLE_EDITOR.ROW', { number: row + 1 }), () => rowItems(row))}
                      </span>
                    </td>
                    {cells.map((value, column) => (
                      <td key={column}>
                        <textarea
                          ref={growsWithText}
                          rows={1}
                          dir="auto"
                          value={value}
                          aria-label={text('TABLE_EDITOR.CELL', { row: row + 1, column: column + 1 })}
                          style={{ textAlign: columnAlignments[column] ?? undefined }}
                          onInput={({ currentTarget }) =>
                            change(table => changes.setCell(table, row, column, currentTarget.value))
                          }
                          onKeyDown={event => press(event, row, column)}
                        />
                      </td>
                    ))}
                  </tr>
                ))}
                <tr>
                  <td>
                    <Button
                      kind="quiet"
                      size="s"
                      icon="plus"
                      label={text('TABLE_EDITOR.ADD_ROW')}
                      onPress={() => change(table => changes.insertRow(table, 0, 'last'))}
                    />
                  </td>
                </tr>
              </tbody>
            </table>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikUiTableEditorDialog: typeof TavrikUiTableEditorDialog
  }
}
