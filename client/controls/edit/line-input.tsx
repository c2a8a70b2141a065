import './line-input.css'
import { component, directive, ObservableValue } from '#client/core'
import { tip } from '#client/ui'

export interface LineInputProps {
  value: string
  /** Whether somebody began to type already: then the caret goes behind it, and nothing is selected. */
  isBegun: boolean
  label: string
  placeholder: string
  inputMode?: 'decimal' | 'url'
  /** What is wrong with the text; it stays until that is put right, or taken back. */
  submit: (typed: string) => string | undefined
  cancel: () => void
}

let count = 0

/** Covers the value that it edits. Enter, Tab and a press elsewhere save, Escape takes back. */
export const LineInput = component<LineInputProps>('tavrikLineInput', (props, scope) => {
  const { value$, label$, placeholder$, inputMode$, isBegun$, submit, cancel } = props
  const error$ = ObservableValue<string | undefined>(undefined)
  const id = `tavrik-line-input-${++count}`
  // What is typed here is nobody else's shortcut.
  scope.own(scope.service('TavrikGlobalEventService').requestExclusiveKeyListenerAccess(id))
  let isDone = false

  const finish = (input: HTMLInputElement) => {
    if (isDone) return
    const error = submit(input.value)
    isDone = error === undefined
    error$.setValue(error)
    if (error) input.focus({ preventScroll: true })
  }
  const takeFocus = directive((input: HTMLInputElement) => {
    input.value = value$.getValue()
    input.focus({ preventScroll: true })
    if (isBegun$.getValue()) input.setSelectionRange(input.value.length, input.value.length)
    else input.select()
    // The page may leave while somebody types: what stands there then counts as written.
    return () => finish(input)
  })
  const press = (event: KeyboardEvent) => {
    const input = event.currentTarget as HTMLInputElement
    // Enter and Escape that only end a composition carry another number.
    const isSubmit = (event.key === 'Enter' && event.keyCode === 13) || event.key === 'Tab'
    if (event.key === 'Escape' && !event.isComposing) {
      isDone = true
      cancel()
    } else if (isSubmit) finish(input)
    else return
    event.preventDefault()
  }

  return () => (
    <input
      ref={takeFocus}
      class="tavrik-line-input"
      dir="auto"
      autocomplete="off"
      enterKeyHint="done"
      inputMode={inputMode$.getValue()}
      aria-label={label$.getValue()}
      placeholder={placeholder$.getValue()}
      aria-invalid={Boolean(error$.getValue())}
      {...tip(error$.getValue())}
      onInput={() => error$.setValue(undefined)}
      onKeyDown={press}
      onBlur={event => finish(event.currentTarget)}
    />
  )
})
