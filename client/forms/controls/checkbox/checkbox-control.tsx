import { component, peek, text } from '#client/core'
import { answerOf, storeEmptyAnswer } from '../answer'
import type { ControlProps } from '../control-view'
import { findWrong } from '../problems'
import { Question } from '../question'

export const CheckboxControl = component<ControlProps>(
  'tavrikFormViewCheckboxInputControl',
  ({ control$, entry$ }, scope) => {
    const { read, write } = answerOf(control$, entry$)
    const isChecked$ = scope.ComputedObservableValue(() => read('checked') ?? undefined)
    // Only while nobody has answered: who has taken the tick away finds it gone after a reload too.
    if (peek(control$).defaultValue === true && peek(isChecked$) === undefined) write({ checked: true })
    storeEmptyAnswer(scope, control$, { checked: false })
    const error$ = scope.ComputedObservableValue(() => findWrong(control$, entry$))
    return () => (
      <Question control$={control$} error$={error$}>
        <label class="tavrik-form-choice">
          <input
            type="checkbox"
            class="ui-check"
            checked={isChecked$.getValue() === true}
            onChange={event => write({ checked: event.currentTarget.checked })}
          />
          <span dir="auto">{control$.getValue().placeholder || text('FORM.YES')}</span>
        </label>
      </Question>
    )
  },
)
