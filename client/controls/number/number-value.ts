import { text } from '#client/core'
import { readNumber, writeNumber } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { type CurrencyFormat, getCurrencyOf } from '#shared/formats/currencies'
import { fitNumberToField } from '#shared/text/numbers'
import { type LineEditor, readValue, valuesFor } from '../field-view'

/** Whoever copies an amount copies its sign, too. */
function withoutCurrency(typed: string, { elementData }: ListElement): string {
  const settings = (elementData ?? {}) as { format?: { name?: string } | null; currencyFormat?: CurrencyFormat }
  if (settings.format?.name !== 'currency') return typed
  const { symbol } = getCurrencyOf(settings.currencyFormat)
  return typed.replace(symbol, '').trim() ? typed.replace(symbol, '') : typed
}

export const numberLine: LineEditor = {
  inputMode: 'decimal',
  placeholder: () => text('CONTROLS.NUMBER.ENTER_A_NUMBER'),
  write({ entry, element, context }, initialInput) {
    // A letter that the user presses on a number begins an empty one.
    if (initialInput) return /^[\d.,+-]/.test(initialInput) ? initialInput : ''
    return writeNumber(readValue(entry, element, 'number'), context.settings.decimalFormat)
  },
  read(typed, { entry, element, context }) {
    const read = readNumber(withoutCurrency(typed, element), context.settings.decimalFormat)
    if (read === undefined) return { error: text('UI.FIELD.NOT_A_NUMBER') }
    const number = read === null ? null : fitNumberToField(read, element)
    return number === (readValue(entry, element, 'number') ?? null) ? null : valuesFor(element, { number })
  },
}
