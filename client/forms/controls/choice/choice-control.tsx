import { component, ObservableValue, peek, text } from '#client/core'
import {
  type ChoiceAnswer,
  changeCustom,
  customKey,
  readChosen,
  toggleChoice,
  writeChosen,
} from '#shared/forms/choices'
import { answerOf, storeEmptyAnswer } from '../answer'
import type { ControlProps } from '../control-view'
import { findWrong } from '../problems'
import { Question } from '../question'

export const ChoiceControl = component<ControlProps>(
  'tavrikFormViewMultipleChoiceTextInputControl',
  ({ control$, entry$ }, scope) => {
    const { read, write } = answerOf(control$, entry$)
    const optionsOf = () => control$.getValue().options ?? []
    const chosen$ = ObservableValue<ChoiceAnswer>(
      peek(scope.ComputedObservableValue(() => readChosen(read('text') ?? '', optionsOf()))),
    )
    const set = (chosen: ChoiceAnswer) => {
      chosen$.setValue(chosen)
      write({ text: writeChosen(chosen, peek(control$).options ?? []), textType: 'plain' })
    }
    storeEmptyAnswer(scope, control$, { text: '' })
    const error$ = scope.ComputedObservableValue(() => findWrong(control$, entry$))
    // Links and kept answers can bring one that is not offered: nobody could take away what is not shown.
    const { keys, custom } = peek(chosen$)
    if (custom && !peek(control$).allowCustomOption) set({ keys: keys.filter(key => key !== customKey), custom: '' })
    const isMultiple = () => control$.getValue().multiple === true

    const drawBox = (key: string, label?: string) => (
      <input
        type={isMultiple() ? 'checkbox' : 'radio'}
        class={isMultiple() ? 'ui-check' : 'ui-check ui-check--radio'}
        checked={chosen$.getValue().keys.includes(key)}
        aria-label={label}
        onClick={() => set(toggleChoice(peek(chosen$), key, isMultiple()))}
      />
    )
    return () => (
      <Question control$={control$} error$={error$} help={isMultiple() ? text('FORM.CHOOSE_ALL') : undefined}>
        <div class="tavrik-form-choices">
          {optionsOf().map(({ key, title }) => (
            // biome-ignore lint/a11y/noLabelWithoutControl: the box is its child
            <label key={key} class="tavrik-form-choice">
              {drawBox(key)}
              <span dir="auto">{title}</span>
            </label>
          ))}
          {control$.getValue().allowCustomOption && (
            <div class="tavrik-form-choice">
              {drawBox(customKey, text('FORM.CUSTOM_ANSWER'))}
              <input
                type="text"
                dir="auto"
                value={chosen$.getValue().custom}
                placeholder={text('FORM.CUSTOM_ANSWER')}
                aria-label={text('FORM.CUSTOM_ANSWER')}
                onInput={event => set(changeCustom(peek(chosen$), event.currentTarget.value, isMultiple()))}
              />
            </div>
          )}
        </div>
      </Question>
    )
  },
)
