import { component, ObservableValue, peek, text } from '#client/core'
import { Button } from '../button/button'
import type { IconName } from '../icons/names'
import type { InputProps } from '../input/input'
import { ListRowInput } from './list-row-input'

interface SavedTextRowProps extends Pick<InputProps, 'type' | 'autofocus'> {
  label: string
  /** As it is saved. A change from elsewhere appears, but not under the hands of somebody who types. */
  value: string
  icon?: IconName
  hint?: string
  isRequired?: boolean
  /** Enter begins a new line, and leaving the row saves. */
  isMultiline?: boolean
  /** What is wrong with a text, if anything. */
  check?: (text: string) => string | null | undefined
  /** Runs with the trimmed text when it was changed and the row is left. `began`: what stood there at the first key. */
  onSave: (text: string, began: string) => unknown
}

/**
 * A setting that is saved by itself: Enter or leaving the row saves, Escape takes back. What could not be saved stays,
 * with a button to try again.
 */
export const SavedTextRow = component<SavedTextRowProps>('tavrikUiSavedTextRow', (props, scope) => {
  const { value$, label$, icon$, hint$, type$, isRequired$, isMultiline$, autofocus$, check, onSave } = props
  const typed$ = ObservableValue(peek(value$))
  const hasFailed$ = ObservableValue(false)
  const error$ = scope.ComputedObservableValue(() => check(typed$.getValue()))

  /** What the server has not accepted yet. Refused, it gives way to what was saved, which is no change from elsewhere. */
  let sent: string | undefined
  let began = peek(value$)
  scope.own(
    value$.onChange((saved, previous) => {
      if (peek(typed$) !== previous || previous === sent) return
      began = saved
      typed$.setValue(saved)
    }),
  )

  async function save(): Promise<void> {
    const next = peek(typed$).trim()
    if (peek(error$) || (isRequired$.getValue() && !next)) return
    typed$.setValue(next)
    hasFailed$.setValue(false)
    if (next === peek(value$)) return
    sent = next
    try {
      await onSave(next, began)
      sent = undefined
      began = next
    } catch {
      // Said below the text, which is still there.
      hasFailed$.setValue(true)
    }
  }
  // A page that is loaded anew takes the focus from nothing.
  scope.own(scope.service('TavrikGlobalEventService').saveBeforeUnload(save))
  const takeBack = () => {
    hasFailed$.setValue(false)
    began = peek(value$)
    typed$.setValue(began)
  }

  return () => {
    const hasFailed = hasFailed$.getValue()
    const isChanged = typed$.getValue() !== value$.getValue()
    return (
      <ListRowInput
        label={label$.getValue()}
        icon={icon$.getValue()}
        hint={hint$.getValue()}
        type={type$.getValue()}
        isRequired={isRequired$.getValue()}
        autofocus={autofocus$.getValue()}
        value$={typed$}
        error={error$.getValue() || (hasFailed ? text('UI.FORM.NOT_SAVED') : undefined)}
        isMultiline={isMultiline$.getValue()}
        onCommit={save}
        onBlur={isMultiline$.getValue() ? save : undefined}
        onEsc={isChanged ? takeBack : undefined}
        right={
          hasFailed && (
            <Button size="s" onPress={save}>
              {text('UI.LOADED.TRY_AGAIN')}
            </Button>
          )
        }
      />
    )
  }
})
