/** The formats of number fields, and how people write decimals. Fields and settings hold these values. */

import { toHalfWidth } from '../text/half-width'

/** The `format` of a number field. One without any counts as "decimal". */
export const numberFormats = [
  { name: 'integer', translateId: 'NUMBER_FORMATS.INTEGER' },
  { name: 'decimal', translateId: 'NUMBER_FORMATS.DECIMAL' },
  { name: 'currency', translateId: 'NUMBER_FORMATS.CURRENCY' },
] as const
export type NumberFormatName = (typeof numberFormats)[number]['name']

/** What stands before the decimals. The other one of the two stands between thousands. */
export const decimalFormats = { DECIMAL_COMMA: 0, DECIMAL_POINT: 1 } as const
export type DecimalFormat = (typeof decimalFormats)[keyof typeof decimalFormats]

/** What counts as a typed number. Every part may be missing, so the empty text does, too. */
export const decimalPatterns = {
  COMMA: /^(?:[+-](?=[\d,.]))?(?:\d*|[1-9]\d{0,2}(?:\.\d{3})+)?(?:,(\d+))?(?:e[+-]\d+)?$/i,
  POINT: /^(?:[+-](?=[\d,.]))?(?:\d*|[1-9]\d{0,2}(?:,\d{3})+)?(?:\.(\d+))?(?:e[+-]\d+)?$/i,
} as const

/**
 * "1 240,80" as "1240,80": some languages write a space between thousands, and spreadsheets one that never breaks. In
 * Switzerland it is an apostrophe. "72.–" as "72": on price lists a dash stands for no cents. "(18.90)" and "- 18.90" as
 * "-18.90": so spreadsheets write what is owed, and "△1,890" in Japan, where
 * the key of the minus writes "ー".
 * Large systems set the minus behind: "18.90-". India has hundreds of thousands: "1,20,000".
 */
export const tidyNumber = (typed: string): string =>
  toHalfWidth(typed)
    .replace(/^\s*[△▲ー−]\s*(?=\d)/, '-')
    .replace(/(?<![\d.,])\d\d?(?:,\d\d)+,\d{3}(?![\d,])/, digits => digits.replaceAll(',', ''))
    .replace(/^\s*(\d[\d.,'’\p{Zs}]*[.,]\d\d)-\s*$/u, '-$1')
    .replace(/^\s*\((\d[\d.,'’\p{Zs}]*)\)\s*$/u, '-$1')
    .replace(/^(\s*-)\p{Zs}+(?=\d[\d.,'’\p{Zs}]*$)/u, '$1')
    .replace(/(?<![\d.,])\d{1,3}(?:[\p{Zs}'’]\d{3})+(?!\d)/u, digits => digits.replace(/\D/g, ''))
    .replace(/(?<=\d)[.,][-–—]{1,2}(?!\d)/, '')

/** "1,250" as "1250", for amounts without decimals such as yen: there the mark joins thousands, whoever types it. */
export const joinThousands = (typed: string): string =>
  /^\s*[+-]?[1-9]\d{0,2}([.,])\d{3}(?:\1\d{3})*\s*$/.test(typed) ? typed.replace(/[.,]/g, '') : typed

/** "1.234" as "1.2340": nobody takes that for thousands, however they write decimals. */
export const tellDecimals = (digits: string): string => (joinThousands(digits) === digits ? digits : `${digits}0`)

/** A locale that writes numbers so that the patterns of the format read them back. */
export const getLocaleForDecimalFormat = (format: DecimalFormat): string =>
  format === decimalFormats.DECIMAL_COMMA ? 'de-DE' : 'en-US'
