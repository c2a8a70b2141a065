/*
 * Edits the link part of a field's value in a form: the part supplies the shown text, and whatever
 * is typed goes back to it trimmed.
 */
import { component } from '#client/core'
import { Input } from '#client/ui'
import type { FieldInputProps } from '../field-view'
import { makeValuePart } from '../value-part'

export const LinkFieldInput = component<FieldInputProps>('tavrikLinkFieldInput', (props, scope) => {
  // Blank input is set as null, so an emptied field doesn't hold an empty string.
  const part = makeValuePart(scope, props, 'link')
  return () => (
    <Input
      value={part.value$.getValue() ?? ''}
      onChange={typed => part.set(typed.trim() || null)}
      attributes={{ inputMode: 'url', autocomplete: 'off' }}
      label={props.label$.getValue() ?? props.element$.getValue().name}
      placeholder={props.placeholder$.getValue()}
      autofocus={props.autofocus$.getValue()}
      isDisabled={props.isDisabled$.getValue()}
    />
  )
})
