import { text } from '#client/core'
import { readNumber, withoutUnit, writeNumber } from '#client/ui'
import { tidyAmount } from '#shared/formats/currencies'
import { joinThousands } from '#shared/formats/numbers'
import { toHalfWidth } from '#shared/text/half-width'
import { isNameOfHours, readHours } from '#shared/text/hours'
import { findUnit, fitNumberToField, hasDecimals } from '#shared/text/numbers'
import { type CellProps, type LineEditor, readValue, valuesFor } from '../field-view'

function readTyped(typed: string, { element, context }: CellProps): number | null | undefined {
  const hours = isNameOfHours(element.name) ? readHours(toHalfWidth(typed)) : undefined
  if (hours !== undefined) return hours
  const amount = withoutUnit(tidyAmount(typed), findUnit(element))
  return readNumber(hasDecimals(element) ? amount : joinThousands(amount), context.settings.decimalFormat)
}

export const numberLine: LineEditor = {
  inputMode: 'decimal',
  placeholder: () => text('CONTROLS.NUMBER.ENTER_A_NUMBER'),
  write({ entry, element, context }, initialInput) {
    // A letter that the user presses on a number begins an empty one.
    if (initialInput) return /^[\d.,+ー−-]/.test(toHalfWidth(initialInput)) ? initialInput : ''
    return writeNumber(readValue(entry, element, 'number'), context.settings.decimalFormat)
  },
  read(typed, cell) {
    const { entry, element } = cell
    const read = readTyped(typed, cell)
    if (read === undefined) return { error: text('UI.FIELD.NOT_A_NUMBER') }
    const number = read === null ? null : fitNumberToField(read, element)
    return number === (readValue(entry, element, 'number') ?? null) ? null : valuesFor(element, { number })
  },
  explainLoss(typed, cell) {
    const read = readTyped(typed, cell)
    return read && fitNumberToField(read, cell.element) !== read ? text('CONTROLS.NUMBER.ONLY_WHOLE') : undefined
  },
}
