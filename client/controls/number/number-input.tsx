import { component } from '#client/core'
import { NumberInput } from '#client/ui'
import { notationOfField } from '#shared/exchange/read-number'
import type { FieldInputProps } from '../field-view'
import { makeValuePart } from '../value-part'

export const NumberFieldInput = component<FieldInputProps>('tavrikNumberFieldInput', (props, scope) => {
  const part = makeValuePart(scope, props, 'number')
  return () => (
    <NumberInput
      value={part.value$.getValue() ?? null}
      onChange={part.set}
      {...notationOfField(props.element$.getValue())}
      label={props.label$.getValue() ?? props.element$.getValue().name}
      placeholder={props.placeholder$.getValue()}
      autofocus={props.autofocus$.getValue()}
      isDisabled={props.isDisabled$.getValue()}
    />
  )
})
