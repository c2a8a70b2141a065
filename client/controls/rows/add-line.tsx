import './add-line.css'
import { component, directive, ObservableValue, observeSize, peek, tavrikIsOnMobile } from '#client/core'
import { Icon } from '#client/ui'
import { splitPastedLines } from '#shared/text/pasted-lines'

interface AddLineProps {
  placeholder: string
  onAdd: (typed: string) => void
  /** Several lines, pasted into the empty line. False leaves them there as one text. */
  onPasteLines?: (lines: readonly string[]) => Promise<boolean>
  takesLines?: boolean
  /** For whoever leads the focus here. */
  class?: string
}

const lineBreaks = /\s*\n\s*/g

/** The line at the end of a list in which the next one is typed. Enter adds it, and the next one can follow at once. */
export const AddLine = component<AddLineProps>(
  'tavrikAddLine',
  ({ placeholder$, onAdd, onPasteLines, takesLines$, class$ }, scope) => {
    const typed$ = ObservableValue('')
    const events = scope.service('TavrikGlobalEventService')
    scope.own(events.confirmUnsavedChangesBeforeUnload(() => peek(typed$).trim() !== ''))
    const add = () => {
      const typed = peek(typed$).trim()
      typed$.setValue('')
      if (typed) onAdd(typed)
    }
    // What stands there when the screen goes was meant to be added.
    scope.own(add)
    const hearsDone = directive<HTMLElement>(element => scope.listen(element, 'tavrik-typing-done', add))
    /** Each new line above moves it down, on phones behind the bar over the keyboard. */
    const staysInSight = directive<HTMLElement>(line => {
      const keep = () => {
        if (line.contains(document.activeElement)) line.scrollIntoView({ block: 'nearest' })
      }
      return line.parentElement ? observeSize({}, keep)(line.parentElement) : undefined
    })
    let stopHolding = () => {}
    // Not every browser tells that a field lost the focus by being taken away.
    scope.own(() => stopHolding())
    async function pasteLines(lines: readonly string[], input: HTMLInputElement): Promise<void> {
      if (!(await onPasteLines(lines))) typed$.setValue(lines.join(' ').replaceAll(lineBreaks, ' '))
      input.focus()
    }
    return () => (
      <label class="ui-add" ref={staysInSight}>
        <Icon name="plus" />
        <input
          dir="auto"
          ref={hearsDone}
          class={class$.getValue()}
          placeholder={placeholder$.getValue()}
          aria-label={placeholder$.getValue()}
          autocomplete="off"
          enterKeyHint="done"
          value={typed$.getValue()}
          onInput={event => typed$.setValue(event.currentTarget.value)}
          onFocus={() => (stopHolding = events.requestExclusiveKeyListenerAccess('tavrik-add-line'))}
          onBlur={() => {
            stopHolding()
            if (!tavrikIsOnMobile) add()
          }}
          onKeyDown={event => {
            const isEscape = events.isEscapeKey(event)
            if (event.isComposing || !(isEscape || events.isEnterKey(event))) return
            event.preventDefault()
            event.stopPropagation()
            if (!isEscape) return add()
            typed$.setValue('')
            event.currentTarget.blur()
          }}
          onPaste={event => {
            const lines = event.clipboardData ? splitPastedLines(event.clipboardData) : []
            if (!takesLines$.getValue() || lines.length < 2 || peek(typed$)) return
            event.preventDefault()
            void pasteLines(lines, event.currentTarget)
          }}
        />
      </label>
    )
  },
)
