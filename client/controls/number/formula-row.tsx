import { component, text } from '#client/core'
import type { RowProps } from '../field-view'
import { readValue } from '../field-view'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'
import { getValueText } from '../value-text'

/** What the server worked out, or why it could not. */
export const LegacyFormulaElementControlRows = component<RowProps>(
  'tavrikLegacyFormulaElementControlRows',
  (props, scope) => {
    const { cell$ } = makeRowState(props, scope)
    return () => {
      const cell = cell$.getValue()
      const error = readValue(cell.entry, cell.element, 'valueErrorMessage')
      const value = getValueText(cell)
      return (
        <PropertyValue isFixed>
          {error || !value ? (
            <span class="italic tavrik-color-dangerzone">{error || text('CONTROLS.FORMULA.NO_RESULT')}</span>
          ) : (
            <span class="ui-number ui-secondary">{value}</span>
          )}
        </PropertyValue>
      )
    }
  },
)
