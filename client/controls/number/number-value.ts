import { text } from '#client/core'
import { readNumber, writeNumber } from '#client/ui'
import { getFormattedNumberText } from '#shared/text/numbers'
import { type CellProps, type LineEditor, readValue, valuesFor } from '../field-view'

export const getNumberDisplayString = ({ entry, element, context }: CellProps): string =>
  getFormattedNumberText({
    number: readValue(entry, element, 'number'),
    listElement: element,
    decimalFormat: context.settings.decimalFormat,
  })

export const numberLine: LineEditor = {
  inputMode: 'decimal',
  placeholder: () => text('CONTROLS.NUMBER.ENTER_A_NUMBER'),
  write({ entry, element, context }, initialInput) {
    // A letter that the user presses on a number begins an empty one.
    if (initialInput) return /^[\d.,+-]/.test(initialInput) ? initialInput : ''
    return writeNumber(readValue(entry, element, 'number'), context.settings.decimalFormat)
  },
  read(typed, { entry, element, context }) {
    const number = readNumber(typed, context.settings.decimalFormat)
    if (number === undefined) return { error: text('UI.FIELD.NOT_A_NUMBER') }
    return number === (readValue(entry, element, 'number') ?? null) ? null : valuesFor(element, { number })
  },
}
