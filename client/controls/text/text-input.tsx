import { component } from '#client/core'
import { DynamicInput } from '#client/ui'
import type { FieldInputProps } from '../field-view'
import { makeValuePart } from '../value-part'

/** Plain text. What was stored with headings or links stays as it is until somebody types over it. */
export const TextFieldInput = component<FieldInputProps>('tavrikTextFieldInput', (props, scope) => {
  const part = makeValuePart(scope, props, 'text')
  return () => (
    <DynamicInput
      value={part.value$.getValue() ?? ''}
      onChange={typed => part.set(typed || null, { textType: 'plain' })}
      label={props.label$.getValue() ?? props.element$.getValue().name}
      placeholder={props.placeholder$.getValue()}
      autofocus={props.autofocus$.getValue()}
    />
  )
})
