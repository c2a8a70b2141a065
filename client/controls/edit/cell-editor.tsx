import './cell-editor.css'
import { component, type Observable, ObservableValue, peek, uniqueName } from '#client/core'
import { classes, SignKey } from '#client/ui'
import { fieldViewOf } from '../field-views'
import type { CellTyping } from './cell-typing'

/** In pixels, from the start and top of what the editor stands in. */
export interface EditorPlace {
  left: number
  top: number
  width: number
  height: number
  /** It stays where it is while the others scroll past: then `left` counts from the edge of what is in sight. */
  isFrozen?: boolean
}

export interface CellEditorProps {
  typing: CellTyping<never>
  /** Of the selected cell. */
  place$: Observable<EditorPlace | undefined>
  /** What the field is called while it only waits for keys, such as the name of the list. */
  label: string
  /** The page element of the selected cell, for whoever has the page read out. */
  cellId?: string
}

/**
 * So that a text stays in its place while it is changed: where something stands before it, such as a tick, its element
 * has `data-cell-text`.
 */
function findTextStart(cellId: string | undefined): string | undefined {
  const cell = cellId === undefined ? null : document.getElementById(cellId)
  const text = cell?.querySelector('[data-cell-text]')
  if (!cell || !text) return undefined
  const around = cell.getBoundingClientRect()
  const { left, right } = text.getBoundingClientRect()
  const isFromRight = getComputedStyle(cell).direction === 'rtl'
  return `${isFromRight ? around.right - right : left - around.left}px`
}

/** Below the last column it would be cut off. */
function moveIntoSight(problem: HTMLElement | null): void {
  const table = problem?.closest('[role=grid]')
  if (!problem || !table) return
  const own = problem.getBoundingClientRect()
  const around = table.getBoundingClientRect()
  const over = Math.max(0, own.right - around.right) || Math.min(0, own.left - around.left)
  problem.style.translate = `${-over}px`
}

/** The field in which the cells of a view are changed. Put it first into what scrolls. */
export const CellEditor = component<CellEditorProps>('tavrikCellEditor', (props, scope) => {
  const typing = peek(props.typing$)
  const textStart$ = ObservableValue<string | undefined>(undefined)
  // The cell that is pressed is the selected one only once its row is drawn, and nothing has been painted by then.
  const measure = () => scope.isEnded || textStart$.setValue(findTextStart(peek(props.cellId$)))
  scope.own(typing.isEditing$.onChange(isEditing => isEditing && requestAnimationFrame(measure)))
  const id = uniqueName('tavrik-cell-editor')
  return () => {
    const isEditing = typing.isEditing$.getValue()
    const shown = typing.shown$.getValue()
    const problem = typing.problem$.getValue()
    const line = isEditing && shown ? fieldViewOf(shown.element).line : undefined
    const place = props.place$.getValue()
    const { left, top, width, height, isFrozen } = place ?? { left: 0, top: 0, width: 1, height: 1 }
    return (
      <span
        class={classes(
          'tavrik-cell-editor',
          isFrozen && 'tavrik-cell-editor--frozen',
          !place && 'tavrik-cell-editor--waiting',
        )}
      >
        <input
          ref={typing.attach}
          class={classes(!isEditing && 'tavrik-cell-editor__resting')}
          style={{
            insetInlineStart: `${left}px`,
            top: `${top}px`,
            width: `${width}px`,
            height: `${height}px`,
            paddingInlineStart: textStart$.getValue(),
          }}
          dir="auto"
          autocomplete="off"
          autocapitalize="sentences"
          enterKeyHint="done"
          inputMode={line?.inputMode}
          placeholder={line?.placeholder()}
          // Until somebody types, the shortcuts of the page hold.
          data-takes-no-text={isEditing ? undefined : ''}
          aria-label={(isEditing && shown?.element.name) || props.label$.getValue()}
          aria-activedescendant={isEditing ? undefined : props.cellId$.getValue()}
          aria-invalid={isEditing && Boolean(problem)}
          aria-describedby={problem && id}
        />
        {line?.inputMode === 'decimal' && (
          <SignKey style={{ insetInlineStart: `${left}px`, top: `${top}px`, height: `${height}px` }} />
        )}
        {problem && (
          <span
            id={id}
            role="alert"
            ref={moveIntoSight}
            class="tavrik-cell-editor__problem"
            style={{ insetInlineStart: `${left}px`, top: `${top + height + 4}px` }}
          >
            {problem}
          </span>
        )}
      </span>
    )
  }
})
