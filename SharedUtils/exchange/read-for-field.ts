/**
 * Reads the cells of a column as values of a field that is there already. A column is read in one way throughout: the
 * person's own notation where that fits, else the other one. A cell that can't be read is counted, never guessed.
 */
import { sortBy } from 'es-toolkit'
import type { EntryValueTypes } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { FieldTypeName } from '../elements/element-categories'
import { hasFormula } from '../elements/elements'
import { typeNameOf } from '../entries/rules'
import { currencySign, tidyAmount } from '../formats/currencies'
import { isLargeUnit } from '../formats/large-numbers'
import { tidyNumber } from '../formats/numbers'
import { foldName } from '../text/fold-name'
import { isNameOfHours, readHours } from '../text/hours'
import { splitValues, undoDisarm, untilEnd } from './cells'
import type { FindPeople } from './people'
import { readCheckbox, readTexts } from './read-column'
import { makeDateReaders } from './read-dates'
import type { Notation } from './write-values'

type Value = Partial<EntryValueTypes>
type Read = (cell: string) => Value | undefined
/** The uuids of the entries that a cell names. None when it names anything else, or a name that several have. */
export type FindEntries = (cell: string) => string[] | undefined
interface Reading {
  element: ListElement
  notation: Notation
  findPeople: FindPeople
  findEntries?: FindEntries
}

export interface FieldColumn {
  /** One a row; none for an empty cell, and for one that can't be read. */
  values: (Value | undefined)[]
  /** So many cells can't be read. */
  failed: number
}

const signInFront = new RegExp(`^([+-]?)\\s*${currencySign}\\s*`, 'u')
const signBehind = new RegExp(`\\s*${currencySign}$`, 'u')
const leadingNumber = /^[+-]?(?:[1-9]\d{0,2}(?:,\d{3})+(?!\d)|\d+|(?=\.\d))(?:\.\d+)?(?:e[+-]?\d+)?/i

/** A unit behind the number is left out. Where further digits follow, as in a date, the cell holds no single number. */
function readLeadingNumber(cell: string, hasDecimalComma: boolean): Value | undefined {
  const plain = tidyNumber(tidyAmount(cell).trim().replace(signInFront, '$1').replace(signBehind, ''))
  const text = hasDecimalComma ? plain.replace(/[.,]/g, mark => (mark === ',' ? '.' : ',')) : plain
  const found = leadingNumber.exec(text)?.[0]
  const rest = text.slice(found?.length)
  if (!found || /^(?:[.,:/-]|\s)?\d/.test(rest) || isLargeUnit(rest)) return undefined
  const number = Number(found.replaceAll(',', ''))
  return Number.isFinite(number) ? { number } : undefined
}

/** An end that can't be read is left out. */
const withStartAlone =
  (read: Read): Read =>
  cell =>
    read(cell.trim()) ?? (cell.includes(untilEnd) ? read(cell.split(untilEnd)[0] ?? '') : undefined)

const safeProtocols = ['http:', 'https:', 'mailto:', 'tel:']
function readLink(cell: string): Value | undefined {
  try {
    const { protocol, href } = new URL(cell)
    return safeProtocols.includes(protocol) ? { link: href } : undefined
  } catch {
    return undefined
  }
}

function makeCategoriesReader({ elementData }: ListElement): Read {
  // Of one name, the one that isn't archived.
  const categories = sortBy(elementData?.predefinedCategories ?? [], [each => !each.deprecated_at])
  const ids = new Map(categories.map(({ id, name }) => [foldName(name), id]))
  const find = (name: string) => ids.get(foldName(name))
  return cell => {
    const text = undoDisarm(cell)
    const whole = find(text)
    const found = whole === undefined ? splitValues(text).map(find) : [whole]
    if (elementData?.multiple === false && found.length > 1) return undefined
    return found.every(id => id !== undefined) ? { categories: [...new Set(found)] } : undefined
  }
}

/** Null: no file fills such a field. */
const readersByType: {
  readonly [Name in FieldTypeName]: ((reading: Reading & { cells: readonly string[] }) => readonly Read[]) | null
} = {
  // Never read cell by cell: whether it holds markup shows in the whole column.
  Textfield: () => [],
  Number: ({ element: { name }, notation: { hasDecimalComma } }) =>
    [hasDecimalComma, !hasDecimalComma].map(comma => cell => {
      const number = isNameOfHours(name) ? readHours(cell) : undefined
      return number === undefined ? readLeadingNumber(cell, comma) : { number }
    }),
  Date: ({ notation, cells }) => makeDateReaders(notation, cells).map(withStartAlone),
  Link: () => [readLink],
  Checkbox: () => [cell => readCheckbox(cell.trim())],
  Categories: ({ element }) => [makeCategoriesReader(element)],
  Persons: ({ findPeople }) => [
    cell => {
      const persons = findPeople(cell)
      return persons && { persons }
    },
  ],
  Formula: null,
  Files: null,
  References: ({ element, findEntries }) => [
    cell => {
      const references = findEntries?.(cell)
      const hasRoom = references?.length === 1 || element.elementData?.multiple !== false
      return references && hasRoom ? { references } : undefined
    },
  ],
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

/** In some fields entries of the other list are only made, not chosen. */
export const canFillFromFile = (element: ListElement): boolean =>
  readersByType[typeNameOf(element)] !== null && !hasFormula(element) && element.elementData?.allowSearch !== false

export function readForField(cells: readonly string[], reading: Reading): FieldColumn {
  const type = typeNameOf(reading.element)
  const makeReaders = readersByType[type]
  if (type === 'Textfield' || !makeReaders)
    return { ...readTexts(cells, { mayBeMarkup: !reading.element.isPrimary }), failed: 0 }
  let best: FieldColumn | undefined
  for (const read of makeReaders({ ...reading, cells })) {
    const values = cells.map(cell => (cell ? read(cell) : undefined))
    const failed = values.filter((value, row) => !value && cells[row]).length
    if (!best || failed < best.failed) best = { values, failed }
    if (!failed) break
  }
  return best as FieldColumn
}
