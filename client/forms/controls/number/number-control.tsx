import { clamp } from 'es-toolkit'
import { component, ObservableValue, peek, text } from '#client/core'
import { decimalFormatOf, NumberInput, Slider } from '#client/ui'
import { notationOfField } from '#shared/exchange/read-number'
import { findUnit, fitNumberToField } from '#shared/text/numbers'
import { FormRunContext } from '../../run/form-run'
import { answerOf, readDefault } from '../answer'
import type { ControlProps } from '../control-view'
import { findWrong } from '../problems'
import { Question } from '../question'

/** Typed, or chosen on a track. */
export const NumberControl = component<ControlProps>(
  'tavrikFormViewNumberInputControl',
  ({ control$, entry$ }, scope) => {
    const { read, write } = answerOf(control$, entry$)
    const boundsOf = () => {
      const { min, max } = control$.getValue()
      return { min: min ?? undefined, max: max ?? undefined }
    }
    const answer = peek(scope.ComputedObservableValue(() => read('number')))
    const begun = answer ?? readDefault(control$, entry$, 'number')
    const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY } = peek(
      scope.ComputedObservableValue(boundsOf),
    )
    const initial = typeof begun === 'number' && Number.isFinite(begun) ? clamp(begun, min, max) : null
    const number$ = ObservableValue<number | null>(initial)
    // Links and kept answers can bring one that is out of bounds: what is sent must be what is shown.
    if (initial !== null && initial !== answer) write({ number: initial })
    const toWhole = (number: number | null) => {
      const { element } = control$.getValue()
      return number === null || !element ? number : fitNumberToField(number, element)
    }
    const set = (number: number | null) => {
      number$.setValue(number)
      write({ number: toWhole(number) })
    }
    // Not while somebody types: "12.5" would become "12", and the next zero would make it "120".
    const showWhole = (number: number | null) => number$.setValue(toWhole(number))
    const drafts = scope.find(FormRunContext)?.drafts
    function keepDraft(typed: string | undefined): void {
      const { key } = peek(control$)
      if (typed === undefined) drafts?.delete(key)
      else drafts?.set(key, typed)
    }
    const error$ = scope.ComputedObservableValue(() => findWrong(control$, entry$, decimalFormatOf(scope)))

    return () => {
      const { uiType, placeholder, title, element } = control$.getValue()
      const unit = element ? findUnit(element) : undefined
      const { min, max } = boundsOf()
      const label = title || text('FORM.YOUR_ANSWER')
      const number = number$.getValue()
      return (
        <Question control$={control$} error$={error$}>
          {uiType === 'range' ? (
            <div class="tavrik-question__range">
              <Slider
                label={label}
                min={min ?? 0}
                max={max ?? 100}
                isInteger
                value={number ?? min ?? 0}
                isUnset={number === null}
                onChange={set}
              />
              <output class="ui-number">
                {number ?? '–'} {unit}
              </output>
            </div>
          ) : (
            <NumberInput
              value$={number$}
              onChange={set}
              onCommit={showWhole}
              draft={drafts?.get(control$.getValue().key)}
              onDraft={keepDraft}
              min={min}
              max={max}
              {...(element && notationOfField(element))}
              label={label}
              placeholder={placeholder || text('FORM.YOUR_ANSWER')}
            />
          )}
        </Question>
      )
    }
  },
)
