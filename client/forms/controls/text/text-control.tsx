import type { FunctionComponent } from 'preact'
import { component, keepTrying, ObservableValue, peek, text } from '#client/core'
import { DynamicInput, Input } from '#client/ui'
import { textTypeOf } from '#shared/forms/demands'
import { measureText } from '#shared/forms/texts'
import { isMarkup, withoutMarkup } from '#shared/text/without-markup'
import { loadAreas } from '../../run/form-run'
import { answerOf, readDefault } from '../answer'
import type { ControlProps } from '../control-view'
import { findWrong } from '../problems'
import { Question } from '../question'

interface EditorProps {
  textApi: {
    getText(): string
    setText(text: string): void
    getTextType(): 'html' | 'markdown'
    setTextType(): void
  }
  label: string
  placeholder?: string | undefined
  allowSwitchingTextType: boolean
  autofocus: boolean
}

/** One line, several lines, or a text with headings and lists. */
export const TextControl = component<ControlProps>('tavrikFormViewTextInputControl', ({ control$, entry$ }, scope) => {
  const { read, write } = answerOf(control$, entry$)
  const textType = () => textTypeOf(control$.getValue())
  const typed$ = ObservableValue(peek(scope.ComputedObservableValue(() => read('text') ?? '')))
  const set = (typed: string) => {
    typed$.setValue(typed)
    write({ text: typed, textType: textType() })
  }
  const given = readDefault(control$, entry$, 'text')
  const givenType = readDefault(control$, entry$, 'textType')
  if (given && peek(scope.ComputedObservableValue(textType)) === 'plain')
    set(isMarkup(given) ? withoutMarkup(given) : given)
  else if (given && givenType === peek(scope.ComputedObservableValue(textType))) set(given)
  const error$ = scope.ComputedObservableValue(() => findWrong(control$, entry$))

  const Editor$ = ObservableValue<FunctionComponent<EditorProps> | undefined>(undefined)
  const loadEditor = async () => {
    const [{ RichTextEditor }] = await Promise.all([import('#client/rich-text'), loadAreas(scope)])
    Editor$.setValue(RichTextEditor as never)
  }
  const needsEditor$ = scope.DistinctObservableValue(() => textType() !== 'plain')
  scope.own(
    needsEditor$.stream(isNeeded => {
      if (isNeeded) keepTrying(scope, loadEditor)()
    }),
  )

  const drawInput = () => {
    const { placeholder, multiline, title } = control$.getValue()
    const yours = text('FORM.YOUR_ANSWER')
    const shared = { placeholder: placeholder || yours, label: title || yours }
    const Editor = Editor$.getValue()
    if (needsEditor$.getValue())
      return (
        Editor && (
          <Editor
            {...shared}
            key={textType()}
            allowSwitchingTextType={false}
            // It comes late, when somebody types in another question already.
            autofocus={false}
            textApi={{
              getText: () => peek(typed$),
              setText: set,
              getTextType: () => textType() as 'html' | 'markdown',
              setTextType: () => {},
            }}
          />
        )
      )
    return multiline ? (
      <DynamicInput {...shared} value={typed$.getValue()} onChange={set} trim={false} />
    ) : (
      <Input {...shared} value={typed$.getValue()} onChange={set} />
    )
  }
  return () => {
    const { maxLength } = control$.getValue()
    const length = Number.isFinite(maxLength) ? measureText(typed$.getValue(), textType()) : 0
    return (
      <Question
        control$={control$}
        error$={error$}
        hint={Number.isFinite(maxLength) ? `${length} / ${maxLength}` : undefined}
      >
        {drawInput()}
      </Question>
    )
  }
})
