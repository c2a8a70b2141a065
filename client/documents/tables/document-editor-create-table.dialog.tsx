import './create-table.css'
import { ObservableValue, peek, tavrikIsOnMobile, text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog, Field, NumberInput } from '#client/ui'

export interface TableSize {
  rows: number
  columns: number
}

const maxShownCells = 10
const minRows = 5
/** In pixels. */
const cell = 20
/** Typed sizes have an end, too: a table of a million cells would stop every editor. */
const maxTyped = 100

const arrows: Readonly<Record<string, readonly [rows: number, columns: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
}
const clamp = (size: number) => Math.min(Math.max(size, 1), maxShownCells)

/** How large a new table is: pulled out with the pointer, chosen with the arrow keys, or typed. */
export const DocumentEditorCreateTableDialog = defineDialog<object, TableSize>(
  'DocumentEditorCreateTableDialog',
  {
    mode: 'dropdown',
    isForm: true,
    title: () => text('RICH_TEXT_EDITOR.BUTTON_BAR.TABLE'),
    dialogClassNames: ['tavrik-editor-create-table-dialog'],
  },
  (_, scope, $dialog) => {
    const isTyping$ = ObservableValue(tavrikIsOnMobile)
    const size$ = ObservableValue<TableSize>({ rows: 1, columns: 1 })
    const rows$ = ObservableValue<number | null>(tavrikIsOnMobile ? 1 : 3)
    const columns$ = ObservableValue<number | null>(tavrikIsOnMobile ? 1 : 3)
    const isValid = (size: number | null): size is number =>
      size !== null && Number.isInteger(size) && size > 0 && size <= maxTyped
    const isValid$ = scope.ComputedObservableValue(
      () => !isTyping$.getValue() || (isValid(rows$.getValue()) && isValid(columns$.getValue())),
    )
    $dialog.onSubmit(resolve => {
      if (!peek(isValid$)) return
      resolve(peek(isTyping$) ? { rows: Number(peek(rows$)), columns: Number(peek(columns$)) } : peek(size$))
    })

    function follow({ currentTarget, clientX, clientY }: PointerEvent): void {
      const { left, top, right } = (currentTarget as Element).getBoundingClientRect()
      const isMirrored = getComputedStyle(currentTarget as Element).direction === 'rtl'
      const x = isMirrored ? right - clientX : clientX - left
      size$.setValue({
        rows: clamp(Math.floor((clientY - top) / cell) + 1),
        columns: clamp(Math.floor(x / cell) + 1),
      })
    }
    function change(event: KeyboardEvent): void {
      const by = arrows[event.key]
      if (!by) return
      event.preventDefault()
      const { rows, columns } = peek(size$)
      size$.setValue({ rows: clamp(rows + by[0]), columns: clamp(columns + by[1]) })
    }

    const drawGrid = () => {
      const { rows, columns } = size$.getValue()
      const shown = Math.max(minRows, Math.min(rows + 1, maxShownCells))
      return (
        <>
          <button
            type="button"
            class="tavrik-create-table__grid"
            autofocus
            aria-label={text('DOCUMENT.TABLE_SIZE', { rows, columns })}
            // A finger that taps doesn't move before.
            onPointerDown={follow}
            onPointerMove={follow}
            onKeyDown={change}
            onClick={() => void $dialog.submit()}
          >
            {Array.from({ length: shown * maxShownCells }, (_, index) => {
              const isChosen = index % maxShownCells < columns && Math.floor(index / maxShownCells) < rows
              return <span key={index} data-chosen={isChosen || undefined} />
            })}
          </button>
          <div class="tavrik-create-table__foot">
            <span class="ui-number" aria-hidden="true">
              {rows} × {columns}
            </span>
            <Button kind="quiet" size="s" onPress={() => isTyping$.setValue(true)}>
              {text('DOCUMENT.OTHER_SIZE')}
            </Button>
          </div>
        </>
      )
    }
    const drawFields = () => (
      <div class="tavrik-create-table__fields">
        <Field label={text('ROWS')}>
          <NumberInput value$={rows$} min={1} max={maxTyped} autofocus />
        </Field>
        <Field label={text('COLUMNS')}>
          <NumberInput value$={columns$} min={1} max={maxTyped} />
        </Field>
        <Button kind="primary" type="submit" disabled={!isValid$.getValue()} onPress={() => void $dialog.submit()}>
          {text('BUTTONS.CREATE')}
        </Button>
      </div>
    )
    return () => (
      <>
        {tavrikIsOnMobile && <DialogHeader title={text('RICH_TEXT_EDITOR.BUTTON_BAR.TABLE')} />}
        <DialogContent>{isTyping$.getValue() ? drawFields() : drawGrid()}</DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    DocumentEditorCreateTableDialog: typeof DocumentEditorCreateTableDialog
  }
}
