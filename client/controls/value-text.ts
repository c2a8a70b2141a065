import { getLanguage, text } from '#client/core'
import { writeHtmlLines } from '#client/rich-text/clipboard'
import { faceOf, writeNumber } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { getDateDisplayString } from '#shared/dates/display'
import { joinValues } from '#shared/exchange/cells'
import { type WritingManner, writeValue, writeValueTexts } from '#shared/fields/write-value'
import { type CurrencyFormat, getCurrencyOf } from '#shared/formats/currencies'
import type { GeneralSettings } from '#shared/settings/settings'
import { findCurrencyFormat, getFormattedNumberText, withoutBinaryRest } from '#shared/text/numbers'
import { getCategories } from './categories/find-categories'
import type { CellContext, CellProps } from './field-view'
import { getReferenceName } from './references/reference-name'
import { toPlainText } from './text/plain-text'

/** In the notation of this user, and with the names that categories have now. */
const mannerOfScreen = ({
  settings,
  timezone,
  findList,
}: Pick<CellContext, 'settings' | 'timezone' | 'findList'>): WritingManner => ({
  text: ({ text, textType }) => toPlainText(text ?? '', textType),
  number: (number, listElement) =>
    getFormattedNumberText({ number: number as number | null, listElement, decimalFormat: settings.decimalFormat }),
  date: ({ date: startDate, ...date }) =>
    getDateDisplayString({ startDate, ...date, timezone, userSettings: settings, locale: settings.language }),
  checked: '✓',
  unchecked: '',
  categories: (entry, element) => getCategories({ entry, element }),
  person: person => faceOf(person).name,
  reference: reference => getReferenceName(reference, findList),
})

/** The value in words: in its cell, and for the tip of a cell that is too narrow. */
export const getValueText = ({ entry, element, context }: CellProps): string =>
  writeValue(entry, element, mannerOfScreen(context))

/** Only a field for rand knows what "R 100" is. */
function findTellingSign(currency: CurrencyFormat): string {
  const { symbol } = getCurrencyOf(currency)
  return /^\p{L}$/u.test(symbol) ? (currency.code ?? symbol) : symbol
}

/** For the clipboard: another field reads the same value from it, with all its digits and names. */
export function getCopiedText({ entry, element, context }: CellProps): string {
  const { decimalFormat } = context.settings
  const write = (number: number, field: ListElement) => {
    const currency = findCurrencyFormat(field)
    const amount = writeNumber(number, decimalFormat, currency)
    return currency ? `${findTellingSign(currency)} ${amount}`.trim() : amount
  }
  const texts = writeValueTexts(entry, element, {
    ...mannerOfScreen(context),
    // Markdown is a text that people can read.
    text: ({ text, textType }) => (textType === 'html' ? writeHtmlLines(text ?? '') : text),
    number: (number, field) => (typeof number === 'number' ? write(number, field) : undefined),
    result: (result, field) => (typeof result === 'number' ? write(withoutBinaryRest(result), field) : undefined),
    reference: ({ displayString }) => displayString || undefined,
  })
  return joinValues(texts)
}

/** For summaries and reports, where a value stands without its field's look. */
export function mannerOfSummary(
  settings: GeneralSettings,
  timezone: string | null | undefined,
  includeRichText = false,
): WritingManner {
  const { person: _, ...manner } = mannerOfScreen({ settings, timezone })
  const isEnglish = getLanguage() === 'en'
  return {
    ...manner,
    text: ({ text, searchText }) => (includeRichText ? text : searchText),
    checked: isEnglish ? 'checked' : text('BUTTONS.YES'),
    unchecked: isEnglish ? 'unchecked' : text('BUTTONS.NO'),
    reference({ ACCESS_DENIED, displayString }, type) {
      if (ACCESS_DENIED) return undefined
      return displayString || (type === 'References' ? text('LIST_ENTRIES.UNTITLED_ENTRY') : '')
    },
  }
}
