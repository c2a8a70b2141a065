/*
 * Settings of a text field: the type that new texts have and the default text. The default is
 * typed as plain text whatever the type; `store` turns it into the stored form and `read` turns it
 * back.
 */
import { escape as escapeHtml } from 'es-toolkit'
import { component, nameInSentence, ObservableValue, peek, text } from '#client/core'
import { Field, Select, TextAreaField } from '#client/ui'
import { type TextType, textTypes } from '#shared/constants/data-model/fields'
import type { FieldSettingsProps } from '../field-view'
import { changeSettings } from '../settings/working-copy'

const typeNames = {
  plain: 'RICH_TEXT_EDITOR.EDITOR_TYPES.PLAIN',
  html: 'RICH_TEXT_EDITOR.EDITOR_TYPES.HTML',
  markdown: 'RICH_TEXT_EDITOR.EDITOR_TYPES.MARKDOWN',
} as const satisfies Record<TextType, string>

/** What is typed here has no form of its own, and "Dear <name>" has to stay what it is. */
const store = (typed: string, type: TextType) =>
  type === 'html' && typed ? `<p>${escapeHtml(typed).replaceAll('\n', '<br>')}</p>` : typed

/**
 * The reverse of `store`: `<p>a<br>b</p>` becomes "a\nb". Breaks and paragraph borders are
 * replaced before parsing, because `textContent` would join the lines without a gap.
 */
function read(stored: string, type: TextType): string {
  if (type !== 'html') return stored
  const lines = stored.replaceAll(/<br\s*\/?>|<\/p>\s*(?=<p)/gi, '\n')
  return new DOMParser().parseFromString(lines, 'text/html').body.textContent ?? ''
}

export const TextfieldElementSettings = component<FieldSettingsProps>('tavrikTextfieldElementSettings', props => {
  const { list$, element$ } = props
  // A missing or unknown type counts as plain.
  const typeOf = () => {
    const held = element$.getValue().businessData?.textType
    return Object.values(textTypes).find(type => type === held) ?? textTypes.PLAIN
  }
  // Read once at the start. Afterwards the typed text leads, and the settings follow it.
  const typed$ = ObservableValue(read(String(peek(element$).businessData?.text ?? ''), typeOf()))
  // Type and text are written together: on a switch to HTML, "A & B" has to become `<p>A &amp;
  // B</p>` at the same moment.
  const change = (textType: TextType) =>
    changeSettings(element$, 'businessData', { textType, text: store(peek(typed$), textType) })

  return () => {
    if (props.occasion$.getValue() === 'converting') return null
    const isReadOnly = props.isReadOnly$.getValue()
    return (
      <>
        <Field label={text('RICH_TEXT_EDITOR.EDITOR_TYPES.HEADING')}>
          <Select
            value={typeOf()}
            options={Object.values(textTypes).map(value => ({ value, title: text(typeNames[value]) }))}
            isDisabled={isReadOnly}
            onChange={change}
          />
        </Field>
        {!isReadOnly && (
          <TextAreaField
            label={text('ELEMENT_SETTINGS.DEFAULT_TEXT', { entryName: nameInSentence(list$.getValue(), 2) })}
            value$={typed$}
            trim={false}
            onChange={() => change(typeOf())}
          />
        )}
      </>
    )
  }
})
