/*
 * Shows an item's text in an input and reports a new one through `onRename`. Typing goes to
 * `typed$`, where undefined means untouched, so that the stored text shows through. Leaving the
 * field saves, and so does the end of the component; Enter and Escape both work by taking the
 * focus away.
 */
import { component, ObservableValue, peek } from '#client/core'
import { classes } from '#client/ui'

interface ItemTextProps {
  text: string
  isDone: boolean
  isReadOnly: boolean
  onRename: (text: string) => void
}

/** A field that looks like text until it is used. An emptied text stays what it was. */
export const ItemText = component<ItemTextProps>(
  'tavrikChecklistItemText',
  ({ text$, isDone$, isReadOnly$, onRename }, scope) => {
    const typed$ = ObservableValue<string | undefined>(undefined)
    const events = scope.service('TavrikGlobalEventService')
    const isChanged = () => peek(typed$) !== undefined && peek(typed$)?.trim() !== peek(text$)
    scope.own(events.confirmUnsavedChangesBeforeUnload(isChanged))
    const save = () => {
      // Emptying `typed$` at the end makes a second call harmless, such as a blur followed by the
      // component's end.
      const typed = peek(typed$)?.trim()
      if (typed && isChanged()) onRename(typed)
      typed$.setValue(undefined)
    }
    scope.own(save)
    let stopHolding = () => {}
    // Not every browser tells that a field lost the focus by being taken away.
    scope.own(() => stopHolding())
    return () => (
      <input
        class={classes(
          'tavrik-checklist__text tavrik-entry-details-checklist-item-text',
          isDone$.getValue() && 'ui-muted',
        )}
        dir="auto"
        autocomplete="off"
        aria-label={text$.getValue()}
        readOnly={isReadOnly$.getValue()}
        value={typed$.getValue() ?? text$.getValue()}
        onFocus={() => (stopHolding = events.requestExclusiveKeyListenerAccess('tavrik-checklist-item'))}
        onInput={event => typed$.setValue(event.currentTarget.value)}
        onBlur={() => {
          stopHolding()
          save()
        }}
        onKeyDown={event => {
          // During composition Enter belongs to the input method and must not end the editing.
          if (event.isComposing) return
          // Has to come before the blur below, whose `save` would otherwise store the discarded
          // text.
          if (events.isEscapeKey(event)) typed$.setValue(undefined)
          else if (!events.isEnterKey(event)) return
          event.preventDefault()
          event.stopPropagation()
          event.currentTarget.blur()
        }}
      />
    )
  },
)
