import { component } from '#client/core'
import type { RowProps } from '../field-view'
import { LineField } from '../rows/line-field'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'
import { getValueText } from '../value-text'
import { numberLine } from './number-value'

export const NumberElementControlRows = component<RowProps>('tavrikNumberElementControlRows', (props, scope) => {
  const { cell$, readOnly$, emptyText } = makeRowState(props, scope)
  return () => (
    <PropertyValue isFixed={readOnly$.getValue()}>
      <LineField
        cell$={cell$}
        line={numberLine}
        shown={getValueText}
        placeholder={emptyText('CONTROLS.NUMBER.ENTER_A_NUMBER')}
        isReadOnly$={readOnly$}
      />
    </PropertyValue>
  )
})
