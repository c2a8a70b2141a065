/**
 * Finds the type of field for a column of texts, and the value of each cell.
 * Always true: a column gets a type only when every cell can be read as that, so nothing is dropped. What is left is
 * text.
 */
import { partition, uniq } from 'es-toolkit'
import type { Checklist, EntryValueTypes } from '#contract/entries'
import type { Category, ElementData } from '#contract/lists'
import type { FieldTypeName } from '../elements/element-categories'
import { getColorForNewCategory } from '../formats/colors'
import { findCurrency, findCurrencyKey, findSign, tidyAmount } from '../formats/currencies'
import { dateFormats } from '../formats/dates'
import { foldName } from '../text/fold-name'
import { readHours } from '../text/hours'
import { comma, readChecklists, splitValues, undoDisarm } from './cells'
import { areChapters, mayBeLists } from './decimal-mark'
import type { FindPeople } from './people'
import { makeDateReader } from './read-date'
import { readNumber } from './read-number'
import type { Notation, ReadingNotation } from './write-values'

/** Categories by their names: they get their ids with the field. */
export type CellValue = Partial<EntryValueTypes> & { categoryNames?: string[]; checklists?: Checklist[] }
export interface ReadColumn {
  type: FieldTypeName | 'checklists'
  elementData?: ElementData
  /** One a row; none for an empty cell. */
  values: (CellValue | undefined)[]
}
type Guess = (cells: readonly string[], notation: ReadingNotation) => ReadColumn | undefined

/** With the first reader that can read them all. */
function readAll(
  type: ReadColumn['type'],
  cells: readonly string[],
  ...readers: ((cell: string) => CellValue | undefined)[]
): ReadColumn | undefined {
  for (const read of readers) {
    const values: ReadColumn['values'] = []
    if (cells.every(cell => values.push(cell ? read(cell) : undefined) && (!cell || values.at(-1))))
      return { type, values }
  }
  return undefined
}

/** A zero or a plus in front belongs to a postal code or a phone number. */
const isCode = (cell: string): boolean => /^(?:\+|-?0\d)|%$/.test(cell)
/** A number holds so many for certain. */
const safeDigits = 15
const digitsOf = (text: string): string => text.replace(/\D/g, '')
const keepsDigits = (cell: string, number: number): boolean =>
  digitsOf(cell).length <= safeDigits || digitsOf(String(number)) === digitsOf(cell)

/** Phone numbers have spaces, too, but usual ones and no decimals: those of one cell speak for its column. */
const spacedNumber = /^[△▲]|,\d\d,\d{3}|[.,]\d\d-$|[\u00a0\u2009\u202f'’]|[.,](?:\d+\)?|[-–—]{1,2})$/
const spacedDecimal = /\d \d{3}[.,]\d+$/

/**
 * Beside 3 420 stands 640: groups of three alike are phone numbers, but for prices such as 1 850 and 3 200, and for the round
 * sums of salaries.
 */
function areGrouped(cells: readonly string[]): boolean {
  const filled = cells.filter(Boolean)
  if (!filled.every(cell => /^-?\d{1,3}( \d{3})*$/.test(cell)) || !filled.some(cell => cell.includes(' '))) return false
  const lengths = filled.map(cell => cell.replace(/\D/g, '').length)
  const isAmount = new Set(lengths).size > 1 || lengths.every(length => length < 6)
  return (isAmount && filled.some(cell => /^-?\d{1,2} /.test(cell))) || filled.every(cell => /(^0|00)$/.test(cell))
}

/** Of letters alone, "TOP 3" is no amount. */
const hasCents = /[.,](?:\d\d(?!\d)|[-–—])/
const hasThousands = /\d[\p{Zs}.,'’]\d{3}(?!\d)/u

/** "Member since": nobody adds them up, nor reads 2,014. */
const areYears = (cells: readonly string[]) =>
  cells.filter(Boolean).length > 2 && cells.every(cell => /^((19|20)\d\d)?$/.test(cell))

/** Microchips, barcodes and phone numbers have as many digits each. */
const areLabels = (cells: readonly string[]) =>
  cells.every(cell => /^(\d{9,})?$/.test(cell)) && new Set(cells.filter(Boolean).map(cell => cell.length)).size === 1

/** Beside bare numbers, (500) is what is owed. */
const areNotes = (cells: readonly string[]) => cells.every(cell => /^(\(\d+\))?$/.test(cell))

/**
 * Fields of numbers show two decimals. Concentrations such as 3.2E-09 would all read 0.00, and the gravities 1.041, 1.040
 * and 1.039 of three beers 1.04.
 */
const areTooFine = (values: ReadColumn['values']) => {
  const numbers = values.flatMap(value => value?.number || [])
  const tiny = numbers.filter(number => Math.abs(number) < 0.005)
  const { size } = new Set(numbers)
  const shown = new Set(numbers.map(number => number.toFixed(2)))
  return tiny.length * 2 > numbers.length || (size > 2 && shown.size * 2 <= size)
}

const nothing = '0.–'
/** Beside cents, a dash alone is what spreadsheets set for nothing. */
function spellOutDashes(cells: readonly string[]): readonly string[] {
  const [dashes, others] = partition(cells.filter(Boolean), cell => /^[-–—]$/.test(cell))
  const isNothing = dashes.length > 0 && others.length > 0 && others.every(cell => hasCents.test(cell))
  return cells.map(cell => (isNothing && dashes.includes(cell) ? nothing : tidyAmount(cell)))
}

const guessNumbers: Guess = (given, { hasDecimalComma, region }) => {
  const cells = spellOutDashes(given)
  if (areYears(cells) || areLabels(cells) || areNotes(cells) || areChapters(cells)) return undefined
  const first = cells.find(cell => cell && cell !== nothing) ?? ''
  const areAmounts = () =>
    cells.every(cell => !cell || hasCents.test(cell)) || cells.some(cell => hasThousands.test(cell))
  const currency = findCurrency(findSign(first), areAmounts, region)
  // Behind a bare amount "$300.00" is in another currency: no number could tell which.
  const key = findCurrencyKey(first, region)
  if (!currency && cells.some(cell => ![key, ''].includes(findCurrencyKey(cell, region)))) return undefined
  const areSpaced = cells.some(cell => spacedDecimal.test(cell)) || areGrouped(cells)
  const isAmount = (cell: string) =>
    currency || areSpaced || spacedNumber.test(cell) || /^[-(]?[\d.,]+(?:\)|e[+-]\d+)?$/i.test(cell)
  const notations = hasDecimalComma || !mayBeLists(cells) ? [hasDecimalComma, !hasDecimalComma] : [false]
  const column = readAll(
    'Number',
    cells,
    ...notations.map(comma => (cell: string) => {
      const number =
        isAmount(cell) && !isCode(cell) ? readNumber(cell, { hasDecimalComma: comma, currency }) : undefined
      return number !== undefined && keepsDigits(cell, number) ? { number } : undefined
    }),
  )
  if (!column || areTooFine(column.values)) return undefined
  if (currency) return { ...column, elementData: { format: { name: 'currency' }, currencyFormat: currency } }
  // A price list of 89.00 and 120.00 goes on with 92.50.
  const areWhole =
    column.values.every(value => Number.isInteger(value?.number ?? 0)) && !cells.some(cell => hasCents.test(cell))
  return { ...column, elementData: { format: { name: areWhole ? 'integer' : 'decimal' } } }
}

/** As spreadsheets and exports write them, in every language that there is. */
const trueWords = /^(true|yes|[yj]|wahr|ja|vrai|oui|verdadero|sí|vero|sì|verdadeiro|sim|истина|да|はい|예|是)$/i
const falseWords = /^(false|no|n|falsch|nein|faux|non|falso|não|ложь|нет|いいえ|아니요|否)$/i
export function readCheckbox(cell: string): { checked: boolean } | undefined {
  const checked = trueWords.test(cell)
  return checked || falseWords.test(cell) ? { checked } : undefined
}
/** Who declined is not who hasn't answered yet: a tick would show both alike. By itself, N may be the north. */
const guessCheckboxes: Guess = cells =>
  (cells.includes('') && cells.some(cell => falseWords.test(cell))) || cells.every(cell => /^n?$/i.test(cell))
    ? undefined
    : readAll('Checkbox', cells, readCheckbox)

/** Without either it may be the name of a file. */
const readLink = (link: string) => (/^(?:https?:\/\/|www\.)\S+$/i.test(link) ? { link } : undefined)

const guessChecklists: Guess = cells => {
  const column = readAll('checklists', cells, cell => {
    const checklists = readChecklists(undoDisarm(cell))
    return checklists && { checklists }
  })
  return column?.values.some(value => value?.checklists?.some(({ items }) => items.length)) ? column : undefined
}

const maxCategories = 20
const isCategoryName = (name: string) => /^[^\s<][^\n]{0,39}$/.test(name) && name === name.trim()

/**
 * "Socket, white" is one name where it comes again, and neither word stands anywhere else. Beside "home", "urgent, home" are
 * two. "Shelf; left" is one also where it stands once: between names without a comma we write no semicolon.
 */
export function findNamesWithComma(cells: readonly string[]): Set<string> {
  const texts = new Map<string, number>()
  for (const cell of cells) texts.set(cell, (texts.get(cell) ?? 0) + 1)
  const users = new Map<string, number>()
  for (const text of texts.keys())
    for (const part of new Set(splitValues(text))) users.set(part, (users.get(part) ?? 0) + 1)
  const isOne = (text: string, count: number) => count > 1 || (text.includes('; ') && !comma.test(text))
  return new Set(
    [...texts].flatMap(([text, count]) =>
      isOne(text, count) && splitValues(text).every(part => users.get(part) === 1) ? [text] : [],
    ),
  )
}

/** A few short words that come again and again. */
const guessCategories: Guess = cells => {
  const whole = findNamesWithComma(cells)
  /** "Open" and "open" are one. */
  const spellings = new Map<string, string>()
  const spell = (name: string) => {
    const known = spellings.get(foldName(name)) ?? name
    spellings.set(foldName(name), known)
    return known
  }
  const column = readAll('Categories', cells, cell => {
    const text = undoDisarm(cell)
    const categoryNames = (whole.has(cell) ? [text] : splitValues(text)).map(spell)
    return categoryNames.every(isCategoryName) && uniq(categoryNames).length === categoryNames.length
      ? { categoryNames }
      : undefined
  })
  const used = column?.values.flatMap(value => value?.categoryNames ?? []) ?? []
  const names = uniq(used)
  const filled = cells.filter(Boolean).length
  if (!column || names.length > maxCategories || names.length * 2 > used.length || filled < 2) return undefined
  const usedOnce = names.filter(name => used.indexOf(name) === used.lastIndexOf(name))
  // Remarks: a few that come again, and many that don't.
  if (usedOnce.length * 2 > names.length) return undefined
  // Where nothing stands alone, the commas belong to the text: "3 Lime Road, Galway", "Bauer, Anna".
  if (!cells.some(cell => cell && splitValues(cell).length === 1)) return undefined
  const predefinedCategories = names.map(
    (name, index) => ({ name, colorHex: getColorForNewCategory(index).colorHex }) as Category,
  )
  return { ...column, elementData: { predefinedCategories, multiple: used.length > filled } }
}

/** 2011.4.12: year, lot and object. Where dates begin with the year, it is one. */
const areInventoryNumbers = (cells: readonly string[], { dateFormat }: Notation) =>
  dateFormat !== dateFormats.ISO && cells.some(cell => /^(?:\d{4}\.(\d\.\d\d?|\d\d\.\d)$|\d{3}[.-])/.test(cell))

/** 01.01.10, 01.01.20, 01.02.10: bills of quantities leave room between their positions. */
function arePositions(cells: readonly string[]): boolean {
  const filled = cells.filter(Boolean)
  const isNext = (cell: string, place: number) => place === 0 || cell > (filled[place - 1] as string)
  const lasts = new Set(filled.map(cell => cell.slice(-2)))
  return lasts.size > 1 && filled.every((cell, place) => /^\d\d\.\d\d\.\d0$/.test(cell) && isNext(cell, place))
}

const guessDates: Guess = (cells, notation) =>
  areInventoryNumbers(cells, notation) || arePositions(cells)
    ? undefined
    : readAll('Date', cells, makeDateReader(notation, cells))

const guesses: readonly Guess[] = [
  guessNumbers,
  guessDates,
  guessCheckboxes,
  cells => readAll('Link', cells, readLink),
  guessChecklists,
  guessCategories,
]

const isMarkup = (text: string) => /^<(p|h\d|ul|ol|div|pre|table|blockquote)[\s>]/.test(text) && text.endsWith('>')

/** Those for which `areHours` is true. */
export const readColumnOfHours = (cells: readonly string[]): ReadColumn => ({
  type: 'Number',
  elementData: { format: { name: 'decimal' } },
  values: cells.map(cell => {
    const number = readHours(cell)
    return number === undefined ? undefined : { number }
  }),
})

/** Blanks around them would make three groups that are all called "Meier". */
export const readTexts = (cells: readonly string[], { mayBeMarkup = true } = {}): ReadColumn => ({
  type: 'Textfield',
  values: cells.map(cell => {
    const text = undoDisarm(cell).trim()
    return text ? { text, textType: mayBeMarkup && isMarkup(text) ? 'html' : 'plain' } : undefined
  }),
})

/** `findPeople` knows those who will see the list: a column of nobody else becomes a field of people. */
export function readColumn(cells: readonly string[], notation: ReadingNotation, findPeople?: FindPeople): ReadColumn {
  const trimmed = cells.map(cell => cell.trim())
  const people =
    findPeople &&
    trimmed.some(Boolean) &&
    readAll('Persons', trimmed, cell => {
      const persons = findPeople(cell)
      return persons && { persons }
    })
  if (people) return { ...people, elementData: { multiple: people.values.some(value => value?.persons?.[1]) } }
  for (const guess of trimmed.some(Boolean) ? guesses : []) {
    const column = guess(trimmed, notation)
    if (column) return column
  }
  return readTexts(cells)
}
