/**
 * Numbers as people write and read them. Fields say how exact they are, people's settings what stands before the
 * decimals.
 */
import { clamp, memoize, sumBy } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import { type CurrencyFormat, getCurrencyOf } from '../formats/currencies'
import {
  type DecimalFormat,
  decimalFormats,
  getLocaleForDecimalFormat,
  type NumberFormatName,
} from '../formats/numbers'
import { validateParameters } from '../utils/validate'
import { isNameOfYears } from './years'

type NumberElement = Pick<ListElement, 'elementData'> & { readonly name?: string }
const settingsOf = ({ elementData }: NumberElement) =>
  (elementData ?? {}) as { format?: { name?: NumberFormatName } | null; currencyFormat?: CurrencyFormat | null }

/** Of a field that holds amounts. */
export function findCurrencyFormat(listElement: NumberElement): CurrencyFormat | undefined {
  const { format, currencyFormat } = settingsOf(listElement)
  return format?.name === 'currency' ? (currencyFormat ?? {}) : undefined
}
/** Its sign. */
export function findUnit(listElement: NumberElement): string | undefined {
  const currency = findCurrencyFormat(listElement)
  return currency && getCurrencyOf(currency).symbol
}

const formatterFor = memoize((key: string) => {
  const [locale, least, most] = key.split(' ')
  return new Intl.NumberFormat(locale, {
    minimumFractionDigits: Number(least),
    maximumFractionDigits: Number(most),
    // Nothing is less than 0 that is shown as 0.
    signDisplay: 'negative',
  })
})

/** What adding leaves behind the last digit: 27.314999999999998 is 27.315, and rounds up like the cells above it. */
const withoutNoise = (value: number): number => Number(value.toFixed(6))

const displayParameters = {
  decimalFormat: { type: 'number' },
  number: { type: ['number', 'string', 'null', 'NaN'], default: null },
  listElement: { type: 'object' },
} as const

interface NumberDisplay {
  decimalFormat: DecimalFormat
  number?: number | string | null
  listElement: NumberElement
}
/** "1,234.50"; the empty text for what is no number. Never fails, because tables are drawn with it. */
export function getFormattedNumberText(given: NumberDisplay): string {
  try {
    const { decimalFormat, number } = validateParameters(given, displayParameters)
    const value = withoutNoise(Number.parseFloat(String(number)))
    if (Number.isNaN(value)) return ''
    const { format, currencyFormat } = settingsOf(given.listElement)
    const currency = format?.name === 'currency' ? getCurrencyOf(currencyFormat) : undefined
    const isYear = !currency && /^[12]\d{3}$/.test(String(value)) && isNameOfYears(given.listElement.name ?? '')
    if (isYear) return String(value)
    const least = currency?.decimal_digits ?? (format?.name === 'integer' ? 0 : 2)
    // A yen has no decimals, but an amount that has some must not lose them.
    const text = formatterFor(
      `${getLocaleForDecimalFormat(decimalFormat as DecimalFormat)} ${least} ${Math.max(least, 2)}`,
    ).format(value)
    return currency ? `${currency.symbol} ${text}` : text
  } catch (error) {
    console.error(error)
    return ''
  }
}

/**
 * For texts that stay, and are read by people who write numbers otherwise: elsewhere "1.200" is little more than 1, and
 * "6,00" is 600.
 */
export function getLastingNumberText(given: NumberDisplay): string {
  const isComma = given.decimalFormat === decimalFormats.DECIMAL_COMMA
  const text = getFormattedNumberText(given).replace(isComma ? /(?<=\d)\.(?=\d{3})/g : /(?<=\d),(?=\d{3})/g, '')
  return findUnit(given.listElement) === undefined ? text.replace(/[.,]00$/, '') : text
}

/** Without the last digits of a binary fraction: 80 * 1.19 is 95.2, not 95.19999999999999. */
export const withoutBinaryRest = (number: number): number =>
  Number.isInteger(number) ? number : Number(number.toPrecision(15))

/**
 * Computers leave a rest behind the last digit of the largest amount: 100.1 − 100 is 0.1, and 0.3 − 0.2 − 0.1 is nothing, so
 * that a filter for 0 matches.
 */
export function addNumbers(numbers: readonly number[]): number {
  const sum = sumBy(numbers, number => number)
  if (Number.isInteger(sum) || !Number.isFinite(sum)) return sum
  const size = sumBy(numbers, number => Math.abs(number))
  return Number(sum.toFixed(clamp(14 - Math.floor(Math.log10(size)), 0, 100))) + 0
}

export const holdsWholeNumbers = (listElement: NumberElement): boolean =>
  settingsOf(listElement).format?.name === 'integer'

/** A field for whole numbers takes no decimals, whether they are typed or converted. */
export const fitNumberToField = (number: number, listElement: NumberElement): number =>
  holdsWholeNumbers(listElement) ? Math.trunc(number) : number
