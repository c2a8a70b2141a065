import { getFormattedNumberText } from '#shared/text/numbers'
import { type CellProps, readValue } from '../field-view'

export const getFormulaDisplayString = ({ entry, element, context }: CellProps): string =>
  getFormattedNumberText({
    number: readValue(entry, element, 'value') as number | null,
    listElement: element,
    decimalFormat: context.settings.decimalFormat,
  })
