import { text } from '#client/core'
import { writeNumber } from '#client/ui'
import { notationOfField, readTypedNumber } from '#shared/exchange/read-number'
import { decimalFormats } from '#shared/formats/numbers'
import { toHalfWidth } from '#shared/text/half-width'
import { findCurrencyFormat, fitNumberToField } from '#shared/text/numbers'
import { type CellProps, type LineEditor, readValue, valuesFor } from '../field-view'

const readTyped = (typed: string, { element, context }: CellProps): number | undefined =>
  readTypedNumber(typed, {
    ...notationOfField(element),
    hasDecimalComma: context.settings.decimalFormat === decimalFormats.DECIMAL_COMMA,
  })

export const numberLine: LineEditor = {
  inputMode: 'decimal',
  placeholder: () => text('CONTROLS.NUMBER.ENTER_A_NUMBER'),
  write({ entry, element, context }, initialInput) {
    const number = readValue(entry, element, 'number')
    if (!initialInput) return writeNumber(number, context.settings.decimalFormat, findCurrencyFormat(element))
    // A letter that the user presses on a number begins an empty one. More was pasted, and would empty the field unseen.
    return initialInput.length > 1 || /^[\d.,+ー−-]/.test(toHalfWidth(initialInput)) ? initialInput : ''
  },
  read(typed, cell) {
    const { entry, element } = cell
    const read = typed.trim() ? readTyped(typed, cell) : null
    if (read === undefined) return { error: text('UI.FIELD.NOT_A_NUMBER') }
    const number = read === null ? null : fitNumberToField(read, element)
    return number === (readValue(entry, element, 'number') ?? null) ? null : valuesFor(element, { number })
  },
  explainLoss(typed, cell) {
    const read = readTyped(typed, cell)
    return read && fitNumberToField(read, cell.element) !== read ? text('CONTROLS.NUMBER.ONLY_WHOLE') : undefined
  },
}
