import './line-field.css'
import type { TargetedEvent } from 'preact'
import { component, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { growsWithText, SignKey } from '#client/ui'
import { type LineDraft, makeLineDraft } from '../edit/line-draft'
import { undoBefore } from '../edit/undo-before'
import type { CellProps, LineEditor } from '../field-view'

type Field = HTMLInputElement | HTMLTextAreaElement

interface LineFieldProps {
  cell$: Observable<CellProps>
  line: LineEditor
  /** The value as it reads while nobody types. */
  shown: (cell: CellProps) => string
  placeholder: string
  isReadOnly$: Observable<boolean>
  /** Any number of lines: then Enter saves only with Ctrl or Cmd. */
  isMultiline?: boolean
  onEnd?: () => void
}

/**
 * A value that is typed where it stands. It is a field from the start, so no key is lost on the way to it: it only looks
 * like text until it has the focus. Enter, Tab and a press elsewhere save, Escape takes back.
 */
export const LineField = component<LineFieldProps>('tavrikLineField', (props, scope) => {
  const { cell$, line$, shown, placeholder$, isReadOnly$, isMultiline$, onEnd } = props
  const draft$ = ObservableValue<LineDraft | undefined>(undefined)
  const events = scope.service('TavrikGlobalEventService')
  let editing: Scope | undefined

  const begin = () => {
    if (peek(draft$) || peek(isReadOnly$)) return
    editing = scope.child('editing')
    editing.own(events.requestExclusiveKeyListenerAccess(`tavrik-line-field-${peek(cell$).element.uuid}`))
    draft$.setValue(makeLineDraft(editing, cell$, peek(line$)))
  }
  /** At once, so that the first key already takes the place of what stands there, however busy the page is. */
  const beginWithAll = (input: Field) => {
    if (peek(draft$)) return
    begin()
    const draft = peek(draft$)
    if (!draft || peek(isMultiline$)) return
    const writeAndSelect = (value: string) => {
      if (value === input.value) return
      input.value = value
      input.select()
    }
    writeAndSelect(peek(draft.typed$))
    input.select()
    // Until somebody types, it follows the changes of others.
    editing?.own(draft.typed$.onChange(writeAndSelect))
  }
  /** The browser would set the caret after the field has the focus, and undo the selection. */
  const focusByPress = (event: TargetedEvent<Field, MouseEvent>) => {
    const input = event.currentTarget
    if (event.button !== 0 || peek(isReadOnly$) || peek(isMultiline$) || document.activeElement === input) return
    event.preventDefault()
    input.focus({ preventScroll: true })
  }
  /** What can't be read keeps the focus, so that the sentence is seen. */
  const end = (input: Field) => {
    const draft = peek(draft$)
    if (!draft) return
    if (!draft.commit()) return input.focus({ preventScroll: true })
    draft$.setValue(undefined)
    editing?.end()
    onEnd()
  }
  const press = (event: KeyboardEvent) => {
    const input = event.currentTarget as Field
    const draft = peek(draft$)
    if (!draft || event.isComposing || undoBefore(scope, event, draft)) return
    if (events.isEscapeKey(event)) draft.takeBack()
    else if (!events.isEnterKey(event) || (peek(isMultiline$) && !event.ctrlKey && !event.metaKey)) return
    event.preventDefault()
    event.stopPropagation()
    input.blur()
  }
  return () => {
    const draft = draft$.getValue()
    const cell = cell$.getValue()
    const problem = draft?.problem$.getValue()
    const attributes = {
      dir: 'auto',
      autocomplete: 'off',
      enterKeyHint: 'done',
      'aria-label': cell.element.name,
      'aria-invalid': Boolean(problem),
      placeholder: placeholder$.getValue(),
      readOnly: isReadOnly$.getValue(),
      value: draft ? draft.typed$.getValue() : shown(cell),
      onMouseDown: focusByPress,
      onFocus: ({ currentTarget }: TargetedEvent<Field>) => beginWithAll(currentTarget),
      onInput: ({ currentTarget }: TargetedEvent<Field>) => {
        begin()
        peek(draft$)?.type(currentTarget.value)
      },
      onKeyDown: press,
      onBlur: ({ currentTarget }: TargetedEvent<Field>) => end(currentTarget),
    } as const
    return (
      <span class="tavrik-line-field">
        {isMultiline$.getValue() ? (
          <textarea rows={1} ref={growsWithText} {...attributes} />
        ) : (
          <input inputMode={draft && line$.getValue().inputMode} {...attributes} />
        )}
        {draft && line$.getValue().inputMode === 'decimal' && <SignKey />}
        {problem && (
          <span class="ui-field__error" role="alert">
            {problem}
          </span>
        )}
      </span>
    )
  }
})
