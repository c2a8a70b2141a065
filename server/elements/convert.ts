/**
 * What becomes of a value when its field is converted. Every type says its value as texts, some also as a number; every
 * target makes its own from these. What can't be read leaves the new field empty: the old one is still there.
 * A date's number is its moment in milliseconds.
 */
import { uniq } from 'es-toolkit'
import type { MigrationParameters } from '#contract/elements'
import type { EntryValueTypes, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { toISODateString } from '#shared/dates/days'
import { getDateDisplayString } from '#shared/dates/display'
import { getZone, isInCalendar, readMoment } from '#shared/dates/zones'
import { type FieldTypeName, noStaticFields } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { comma, joinValues, splitNewNames } from '#shared/exchange/cells'
import { findNotation, notationOf } from '#shared/exchange/find-notation'
import { findNamesWithComma } from '#shared/exchange/read-column'
import { readForField } from '#shared/exchange/read-for-field'
import { writeNumber } from '#shared/exchange/read-number'
import { type WritingManner, writeValueTexts } from '#shared/fields/write-value'
import { dateFormats } from '#shared/formats/dates'
import { foldName } from '#shared/text/fold-name'
import { findCurrencyFormat, fitNumberToField } from '#shared/text/numbers'
import { withoutMarkup } from '#shared/text/without-markup'
import { translatorIn } from '../texts'

/** Whoever converts: texts are read and written as they would. */
export type ConvertingUser = Pick<User, 'timezone' | 'settings'>

export interface ConvertibleValue {
  texts: readonly string[]
  number?: number | null
}

function mannerOf(reader: ConvertingUser): WritingManner {
  const { settings, timezone } = reader
  const translate = translatorIn(settings?.language)
  const notation = notationOf(reader)
  return {
    // The points of a list are lines, as they are in a plain text: each may be a label.
    text: ({ text, textType }) => (textType === 'html' ? withoutMarkup(text ?? '').replace(/^• /gm, '') : text),
    number: (number, field) => writeNumber(number, { ...notation, currency: findCurrencyFormat(field) }),
    date: ({ date: startDate, ...date }) =>
      getDateDisplayString({ startDate, ...date, timezone, userSettings: notation, locale: settings?.language }),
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
  ...noStaticFields,
}

/** "red, green" says two things, unless one of the texts is a name that is known as a whole. */
export function makeSplit(texts: readonly string[], isKnown: (name: string) => boolean): (text: string) => string[] {
  const isInNames = texts.some(text => comma.test(text) && isKnown(text))
  const linesOf = (text: string) => text.split('\n').map(line => line.trim())
  const whole = findNamesWithComma(texts.flatMap(linesOf))
  return text => {
    if (isKnown(text) || whole.has(text)) return [text]
    const names = partsOf(text)
    if (names.every(isKnown)) return names
    const lines = linesOf(text).flatMap(line => (whole.has(line) ? line : line.split(';')))
    return isInNames || text.includes('; ') ? lines : lines.flatMap(splitNewNames)
  }
}
/** Where one of them holds the mark that would stand between them, each has a line, so that they are found again. */
const joinNames = (names: readonly string[]): string =>
  names.length > 1 && names.some(name => name.includes(';')) ? names.join('\n') : joinValues(names)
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

export interface ConversionTarget {
  element: ListElement
  reader: ConvertingUser
  parameters: MigrationParameters
  /** The category or the entry that bears this name. */
  findNamed(name: string): number | string | undefined
}

/** What stands first where no date of the column shows it. */
const dateFormatByOrder = { month: dateFormats.MDY_SLASH, day: dateFormats.DMY_SLASH, year: dateFormats.ISO } as const

type FieldValues = Partial<EntryValueTypes>

/** Of those who chose no time, the day on which it was for them. */
function withoutTime({ date, endDate, ...rest }: FieldValues, timezone: string | null | undefined): FieldValues {
  const dayOf = (moment: string | null | undefined) =>
    moment ? toISODateString({ date: Date.parse(moment), timezone: timezone ?? null }) : moment
  return rest.hasTime
    ? { ...rest, date: dayOf(date), endDate: dayOf(endDate), hasTime: false }
    : { date, endDate, ...rest }
}

/** Moments are counted in milliseconds. Less is a year, or a day as a text would say it: 20270105. */
const isMoment = (number: number): boolean => Math.abs(number) >= 1e10

/** From a number that the old value is, without a detour over its text. Undefined where there is none. */
function makeFromNumber(number: number, element: ListElement): FieldValues | undefined {
  switch (typeNameOf(element)) {
    case 'Number':
      return fitNumberToField(number, element) === number ? { number } : undefined
    case 'Checkbox':
      return { checked: number !== 0 }
    case 'Date':
      return isMoment(number) && isInCalendar(number)
        ? { date: new Date(number).toISOString(), hasTime: true }
        : undefined
    default:
      return undefined
  }
}

/** For each what the new field holds, under the names in an entry. Nothing for what can't be read. */
export function convert(all: readonly ConvertibleValue[], target: ConversionTarget): (object | undefined)[] {
  const { element, reader, parameters, findNamed } = target
  const type = typeNameOf(element)
  const nameValues = (values: object) =>
    Object.fromEntries(Object.entries(values).map(([key, value]) => [`${element.uuid}_${key}`, value]))
  if (type === 'Categories' || type === 'References')
    return all.map(({ texts }) => {
      const found = uniq(texts.flatMap(text => findNamed(text) ?? []))
      const held = element.elementData?.multiple === false ? found.slice(0, 1) : found
      return texts.length ? nameValues({ [type.toLowerCase()]: held }) : undefined
    })
  const texts = all.map(said => joinNames(said.texts))
  const own = notationOf(reader)
  const { dateFormat = 'month', timeFormat = 'no_time' } = parameters
  const given = type === 'Date' ? { ...own, dateFormat: dateFormatByOrder[dateFormat] } : own
  const { values } = readForField(texts, { element, notation: findNotation([texts], given) })
  return all.map(({ number }, row) => {
    const made = typeof number === 'number' ? makeFromNumber(number, element) : undefined
    const read = made ?? values[row]
    const isDay = type === 'Date' && timeFormat === 'no_time'
    return read && nameValues(isDay ? withoutTime(read, reader.timezone) : read)
  })
}
