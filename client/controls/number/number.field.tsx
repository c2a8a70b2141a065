import { text } from '#client/core'
import { readNumber, writeNumber } from '#client/ui'
import { getFormattedNumberText } from '#shared/text/numbers'
import { type CellProps, defineFieldView, readValue, valuesFor } from '../field-view'

export const getNumberDisplayString = ({ entry, element, reader }: CellProps): string =>
  getFormattedNumberText({
    number: readValue(entry, element, 'number'),
    listElement: element,
    decimalFormat: reader.settings.decimalFormat,
  })

export default defineFieldView('Number', {
  iconClassNames: 'ti ti-number',
  isNumber: true,
  Cell: props => (
    <span class="ui-truncate" dir="auto">
      {getNumberDisplayString(props)}
    </span>
  ),
  text: getNumberDisplayString,
  editor: {
    inputMode: 'decimal',
    placeholder: () => text('CONTROLS.NUMBER.ENTER_A_NUMBER'),
    write({ entry, element, reader }, initialInput) {
      // A letter that somebody presses on a number begins an empty one.
      if (initialInput) return /^[\d.,+-]/.test(initialInput) ? initialInput : ''
      return writeNumber(readValue(entry, element, 'number'), reader.settings.decimalFormat)
    },
    read(typed, { entry, element, reader }) {
      const number = readNumber(typed, reader.settings.decimalFormat)
      if (number === undefined) return { error: text('UI.FIELD.NOT_A_NUMBER') }
      return number === (readValue(entry, element, 'number') ?? null) ? null : valuesFor(element, { number })
    },
  },
})
