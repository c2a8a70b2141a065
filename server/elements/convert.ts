/**
 * What becomes of a value when its field is converted. Every type says its value as texts, some also as a number; every
 * target makes its own from these. What can't be read leaves the new field empty: the old one is still there.
 * A date's number is its moment in milliseconds.
 */
import type { MigrationParameters } from '#contract/elements'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { getDateDisplayString } from '#shared/dates/display'
import { getZone, readMoment } from '#shared/dates/zones'
import type { FieldTypeName } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { comma } from '#shared/exchange/cells'
import { findNamesWithComma, readCheckbox } from '#shared/exchange/read-column'
import { type WritingManner, writeValueTexts } from '#shared/fields/write-value'
import { currencySign, isWithoutDecimals, tidyAmount } from '#shared/formats/currencies'
import { isLargeUnit } from '#shared/formats/large-numbers'
import { decimalFormats, joinThousands, tidyNumber } from '#shared/formats/numbers'
import { foldName } from '#shared/text/fold-name'
import { isNameOfHours, readHours } from '#shared/text/hours'
import { fitNumberToField, getDecimalPattern, hasDecimals, parseNumberFromInput } from '#shared/text/numbers'
import { translatorIn } from '../texts'
import { readDate, writeMoment } from './read-date'

/** Whoever converts: texts are read and written as they would. */
export type ConvertingUser = Pick<User, 'timezone' | 'settings'>

export interface ConvertibleValue {
  texts: readonly string[]
  number?: number | null
}

const decimalFormatOf = ({ settings }: ConvertingUser) => settings?.decimalFormat ?? decimalFormats.DECIMAL_POINT

function mannerOf(reader: ConvertingUser): WritingManner {
  const { settings, timezone } = reader
  const translate = translatorIn(settings?.language)
  const hasDecimalComma = decimalFormatOf(reader) === decimalFormats.DECIMAL_COMMA
  const userSettings = {
    dateFormat: settings?.dateFormat ?? 'YYYY-MM-DD',
    timeFormat: settings?.timeFormat ?? 'HH:mm',
  } as const
  return {
    text: ({ text, textType, searchText }) => (textType === 'html' ? searchText : text),
    number(number) {
      if (typeof number !== 'number') return undefined
      return hasDecimalComma ? String(number).replace('.', ',') : String(number)
    },
    date: ({ date: startDate, ...date }) =>
      getDateDisplayString({ startDate, ...date, timezone, userSettings, locale: settings?.language }),
    checked: translate('EXCHANGE.YES'),
    unchecked: translate('EXCHANGE.NO'),
  }
}

type ReadNumber = (entry: ListEntry, uuid: string, reader: ConvertingUser) => unknown

/** Null: its values say no number. */
const readNumberByType: { readonly [Name in FieldTypeName]: ReadNumber | null } = {
  Number: (entry, uuid) => entry[`${uuid}_number`],
  Formula: (entry, uuid) => entry[`${uuid}_value`],
  Checkbox: (entry, uuid) => (entry[`${uuid}_checked`] ? 1 : 0),
  Date(entry, uuid, { timezone }) {
    const date = entry[`${uuid}_date`]
    return date ? readMoment(date, getZone(timezone), entry[`${uuid}_hasTime`]) : null
  },
  Textfield: null,
  Link: null,
  Categories: null,
  Persons: null,
  Files: null,
  References: null,
  Hierarchy: null,
  Subentries: null,
  Dependencies: null,
  Created_at: null,
  Updated_at: null,
  Deprecated_at: null,
  Created_by: null,
  Updated_by: null,
  Deprecated_by: null,
}

/** "red, green" says two things, unless one of the texts is a name that is known as a whole. */
export function makeSplit(texts: readonly string[], isKnown: (name: string) => boolean): (text: string) => string[] {
  const mark = texts.some(text => comma.test(text) && isKnown(text)) ? /[;\n]/ : /[,;\n、，]/
  const whole = findNamesWithComma(texts)
  return text => {
    if (isKnown(text) || whole.has(text)) return [text]
    const names = partsOf(text)
    return names.every(isKnown) ? names : text.split(mark)
  }
}
const partsOf = (text: string): string[] => text.split(/[,;\n、，]/).map(part => part.trim())

/** "Soler, Ana" is one person, in a column where no name behind a comma stands anywhere by itself. */
export function makeSplitOfNames(
  texts: readonly string[],
  isKnown: (name: string) => boolean,
): (text: string) => string[] {
  const lines = texts.flatMap(text => text.split(/[;\n]/))
  const alone = new Set(lines.map(foldName))
  const isList = (line: string) => {
    const names = line.split(comma).filter(name => name.trim())
    return names.length > 2 || (names.length > 1 && names.every(name => isKnown(name) || alone.has(foldName(name))))
  }
  return lines.some(isList) ? makeSplit(texts, isKnown) : text => text.split(/[;\n]/)
}

/** With `split`, a text can say several things. */
export function makeSay(
  element: ListElement,
  reader: ConvertingUser,
  split?: (text: string) => readonly string[],
): (entry: ListEntry) => ConvertibleValue {
  const type = typeNameOf(element)
  const manner = mannerOf(reader)
  return entry => {
    const written = writeValueTexts(entry, element, manner)
    const texts = split && type === 'Textfield' ? written.flatMap(split) : written
    const number = readNumberByType[type]?.(entry, element.uuid, reader)
    return {
      texts: texts.map(text => text.trim()).filter(Boolean),
      number: typeof number === 'number' ? number : null,
    }
  }
}

/**
 * "25 kg" in a column that is in kilos. Of 500 g and 1 kg nobody may make 500 and 1, and one 12a among house numbers is no
 * 12.
 */
export function findCommonUnit(texts: readonly string[]): string | undefined {
  const units = texts.flatMap(text => /\d\s*(\p{L}[\p{L}²³/.]*)$/u.exec(text)?.[1]?.toLowerCase() ?? [])
  const [unit = '', ...others] = new Set(units)
  return !others.length && units.length * 2 > texts.length && !isLargeUnit(unit) ? unit : undefined
}
const withoutUnit = (text: string, unit: string | undefined): string =>
  unit && text.toLowerCase().endsWith(unit) ? text.slice(0, -unit.length) : text

export interface ConversionTarget {
  element: ListElement
  /** Behind the numbers. */
  unit?: string | undefined
  reader: ConvertingUser
  parameters: MigrationParameters
  /** The category or the entry that bears this name. */
  findNamed(name: string): number | string | undefined
}

function findAll({ texts }: ConvertibleValue, { element, findNamed }: ConversionTarget) {
  const found = [...new Set(texts.flatMap(text => findNamed(text) ?? []))]
  return element.elementData?.multiple === false ? found.slice(0, 1) : found
}

const signs = new RegExp(`^${currencySign}\\s*|(?:${currencySign}|%)$`, 'gu')
const denials = /^(0|-|off|aus)$/i

type Make = (said: ConvertibleValue, text: string, target: ConversionTarget) => object | undefined

/** Null: no field is converted to this type. */
const makeByType: { readonly [Name in FieldTypeName]: Make | null } = {
  Textfield: (_, text) => ({ text, textType: 'plain' }),
  Link: (_, link) => ({ link }),
  Checkbox: ({ number }, text) => ({
    checked: typeof number === 'number' ? number !== 0 : (readCheckbox(text)?.checked ?? !denials.test(text)),
  }),
  Number({ number }, text, { element, reader, unit }) {
    const hours = typeof number !== 'number' && isNameOfHours(element.name) ? readHours(text) : undefined
    if (hours !== undefined) return { number: fitNumberToField(hours, element) }
    const amount = tidyAmount(text)
    const plain = withoutUnit(amount, unit).replace(signs, '').trimEnd()
    const numberInput =
      number ?? tidyNumber(isWithoutDecimals(amount) || !hasDecimals(element) ? joinThousands(plain) : plain)
    if (typeof numberInput === 'string' && !getDecimalPattern().test(numberInput)) return undefined
    return {
      number: parseNumberFromInput({ decimalFormat: decimalFormatOf(reader), numberInput, listElement: element }),
    }
  },
  Date: ({ number }, text, { parameters, reader: { timezone } }) =>
    typeof number === 'number'
      ? writeMoment(number, (parameters.timeFormat ?? 'no_time') !== 'no_time', timezone)
      : readDate(text, parameters, timezone),
  Categories: (said, _, target) => ({ categories: findAll(said, target) }),
  References: (said, _, target) => ({ references: findAll(said, target) }),
  Formula: null,
  Persons: null,
  Files: null,
  Hierarchy: null,
  Subentries: null,
  Dependencies: null,
  Created_at: null,
  Updated_at: null,
  Deprecated_at: null,
  Created_by: null,
  Updated_by: null,
  Deprecated_by: null,
}

/** The values of the new field, under their names in an entry. */
export function convert(said: ConvertibleValue, target: ConversionTarget): object | undefined {
  const values = said.texts.length
    ? makeByType[typeNameOf(target.element)]?.(said, said.texts.join(', '), target)
    : undefined
  return (
    values && Object.fromEntries(Object.entries(values).map(([key, value]) => [`${target.element.uuid}_${key}`, value]))
  )
}
