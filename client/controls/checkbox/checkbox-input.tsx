import { component } from '#client/core'
import { Checkbox } from '#client/ui'
import type { FieldInputProps } from '../field-view'
import { makeValuePart } from '../value-part'

export const CheckboxFieldInput = component<FieldInputProps>('tavrikCheckboxFieldInput', (props, scope) => {
  const part = makeValuePart(scope, props, 'checked')
  return () => (
    <Checkbox
      value={Boolean(part.value$.getValue())}
      onChange={checked => part.set(checked)}
      label={props.label$.getValue() ?? props.element$.getValue().name}
      isDisabled={props.isDisabled$.getValue()}
    />
  )
})
