/** Numbers and amounts as people write them: "1.234,50", "€ 1 240.–", "(18.90)", "35만원", and "6:30" where hours are meant. */
import { escapeRegExp, memoize, uniq } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import {
  type CurrencyFormat,
  currencies,
  currencySign,
  getCurrencyOf,
  isWithoutDecimals,
  tidyAmount,
} from '../formats/currencies'
import { decimalPatterns, joinThousands, tellDecimals, tidyNumber } from '../formats/numbers'
import { toHalfWidth } from '../text/half-width'
import { holdsHours, readHours } from '../text/hours'
import { findCurrencyFormat } from '../text/numbers'

export interface NumberNotation {
  hasDecimalComma: boolean
  /** That of its field: an amount in another one is none of its own. Without it any sign may stand there. */
  currency?: CurrencyFormat | undefined
  /** "6:30" is six and a half. */
  isHours?: boolean | undefined
}

/** What its field says of a number. */
export type FieldNotation = Omit<NumberNotation, 'hasDecimalComma'>
export const notationOfField = (
  element: Pick<ListElement, 'elementData'> & Parameters<typeof holdsHours>[0],
): FieldNotation => ({
  currency: findCurrencyFormat(element),
  isHours: holdsHours(element),
})

const maxLength = 100

/** At home "MX$" is written "$". */
export const findOwnSigns = ({ code = '', ...format }: CurrencyFormat): string[] => {
  const { symbol } = getCurrencyOf({ code, ...format })
  const known = Object.hasOwn(currencies, code) ? currencies[code as keyof typeof currencies] : undefined
  const native = [/\p{Sc}$/u.exec(symbol)?.[0] ?? '', known?.symbol_native ?? '', code === 'USD' ? 'US$' : '']
  const names = [known?.name ?? '', known?.name_plural ?? '']
  return uniq([symbol, code, ...native, ...names].map(toHalfWidth)).filter(Boolean)
}

const signsAround = memoize((own: string) => {
  const signs = [...own.split('\n').filter(Boolean).map(escapeRegExp), currencySign].join('|')
  return [new RegExp(`^([+-]?)\\p{Zs}?(${signs})\\p{Zs}?`, 'u'), new RegExp(`(\\p{Zs}?)(${signs})$`, 'u')] as const
})

/** Undefined for an amount in another currency. */
export function withoutSign(amount: string, currency?: CurrencyFormat): string | undefined {
  const own = currency ? findOwnSigns(currency) : []
  const isOther = (sign: string) => own.length > 0 && !own.includes(sign)
  const [inFront, behind] = signsAround(own.join('\n'))
  const [all = '', minus = '', first] = inFront.exec(amount) ?? []
  if (first) return isOther(first) ? undefined : minus + amount.slice(all.length)
  const [end = '', , last] = behind.exec(amount) ?? []
  return last && isOther(last) ? undefined : amount.slice(0, amount.length - end.length)
}

/** Undefined for what is no number, or says more than one: of "500 g" and "1 kg" nobody may make 500 and 1. */
export function readNumber(
  written: string,
  { hasDecimalComma, currency, isHours }: NumberNotation,
): number | undefined {
  if (written.length > maxLength) return undefined
  const hours = isHours ? readHours(toHalfWidth(written)) : undefined
  if (hours !== undefined) return hours
  const amount = tidyAmount(written)
  const plain = withoutSign(amount, currency)?.replace(/\p{Zs}?%$/u, '')
  if (plain === undefined) return undefined
  const isWhole = currency ? getCurrencyOf(currency).decimal_digits === 0 : false
  const text = tidyNumber(isWhole || isWithoutDecimals(amount) ? joinThousands(plain) : plain)
  const pattern = hasDecimalComma ? decimalPatterns.COMMA : decimalPatterns.POINT
  if (!pattern.test(text) || !/\d/.test(text)) return undefined
  const number = Number(hasDecimalComma ? text.replaceAll('.', '').replace(',', '.') : text.replaceAll(',', ''))
  return Number.isFinite(number) ? number : undefined
}

/**
 * So that `readNumber` gets the same back: with all digits, and without marks between thousands. Of yen "43.225" would be
 * thousands.
 */
export function writeNumber(number: unknown, { hasDecimalComma, currency }: NumberNotation): string {
  if (typeof number !== 'number') return ''
  const isWhole = currency !== undefined && getCurrencyOf(currency).decimal_digits === 0
  const digits = isWhole ? tellDecimals(String(number)) : String(number)
  return digits.replace('.', hasDecimalComma ? ',' : '.')
}

/**
 * Of what somebody types, which no column explains: what is no number in their own way may be one in the other. The number
 * keys of many phones have only a comma, whatever language somebody reads.
 */
export const readTypedNumber = (typed: string, notation: NumberNotation): number | undefined =>
  readNumber(typed, notation) ?? readNumber(typed, { ...notation, hasDecimalComma: !notation.hasDecimalComma })
