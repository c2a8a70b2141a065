import { tip } from '#client/ui'
import { getFormattedNumberText } from '#shared/text/numbers'
import { type CellProps, defineFieldView, readValue } from '../field-view'

export const getFormulaDisplayString = ({ entry, element, reader }: CellProps): string =>
  getFormattedNumberText({
    number: readValue(entry, element, 'value') as number | null,
    listElement: element,
    decimalFormat: reader.settings.decimalFormat,
  })

export default defineFieldView('Formula', {
  iconClassNames: 'ti ti-formula',
  isNumber: true,
  Cell: props => (
    <span
      class="ui-truncate"
      dir="auto"
      {...tip(readValue(props.entry, props.element, 'valueErrorMessage') || undefined)}
    >
      {getFormulaDisplayString(props)}
    </span>
  ),
  text: getFormulaDisplayString,
})
