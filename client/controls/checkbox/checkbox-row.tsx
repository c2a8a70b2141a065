import { component } from '#client/core'
import { Checkbox } from '#client/ui'
import { type RowProps, readValue } from '../field-view'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'

export const CheckboxElementControlRows = component<RowProps>('tavrikCheckboxElementControlRows', (props, scope) => {
  const { cell$, readOnly$, save } = makeRowState(props, scope)
  return () => {
    const { entry, element } = cell$.getValue()
    const isReadOnly = readOnly$.getValue()
    return (
      <PropertyValue isFixed={isReadOnly} tag="label">
        <Checkbox
          label={element.name}
          value={Boolean(readValue(entry, element, 'checked'))}
          isReadOnly={isReadOnly}
          onChange={checked => save({ checked })}
        />
      </PropertyValue>
    )
  }
})
