/**
 * Reads the texts of a column as values of a field that is there already. Paste, import and conversion ask here. A column
 * is read in one way throughout: the person's own notation where that fits, else the other one. What can't be read is
 * named, never guessed.
 */
import { sortBy } from 'es-toolkit'
import type { EntryValueTypes } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { type FieldTypeName, noStaticFields } from '../elements/element-categories'
import { hasFormula } from '../elements/elements'
import { typeNameOf } from '../entries/rules'
import { findCurrencyKey } from '../formats/currencies'
import { isLargeUnit } from '../formats/large-numbers'
import { foldName } from '../text/fold-name'
import { isNameOfHours } from '../text/hours'
import { fitNumberToField } from '../text/numbers'
import { isAddress } from './address'
import { findNamed, undoDisarm } from './cells'
import type { FindPeople } from './people'
import { readCheckbox, readTexts } from './read-column'
import { makeDateReader } from './read-date'
import { type FieldNotation, findOwnSigns, notationOfField, readNumber } from './read-number'
import type { ReadingNotation } from './write-values'

type Value = Partial<EntryValueTypes>
type Read = (cell: string) => Value | undefined
/** The uuids of the entries that a cell names. None when it names anything else, or a name that several have. */
export type FindEntries = (cell: string) => string[] | undefined
interface Reading {
  element: ListElement
  /** As `findNotation` finds it for all columns that belong together. */
  notation: ReadingNotation
  findPeople?: FindPeople | undefined
  findEntries?: FindEntries | undefined
}

export interface FieldColumn {
  /** One a row; none for an empty text, and for one that can't be read. */
  values: (Value | undefined)[]
  /** The rows whose texts can't be read. */
  unread: number[]
}

/**
 * "25 kg" in a column that is in kilos. Of 500 g and 1 kg nobody may make 500 and 1, and one 12a among house numbers is no
 * 12. A single text says nothing of its column.
 */
function findCommonUnit(texts: readonly string[], ofField: FieldNotation): string | undefined {
  const filled = texts.filter(text => text.trim())
  const units = filled.flatMap(text => /\d ?(\p{L}[\p{L}²³/.]{0,20})$/u.exec(text.trim())?.[1] ?? [])
  const [unit = '', ...others] = new Set(units.map(each => each.toLowerCase()))
  const isMillion = units.includes('M')
  const isCommon = !others.length && units.length > 1 && units.length * 2 > filled.length
  return isCommon && !isMillion && !isLargeUnit(unit) && isUnitOf(unit, ofField) ? unit : undefined
}
/** A field for euros or hours has its unit: 5 AUD and 30 min are other amounts there. */
function isUnitOf(unit: string, { currency, isHours }: FieldNotation): boolean {
  if (currency) return findOwnSigns(currency).some(sign => sign.toLowerCase() === unit)
  return !isHours || unit === 'h' || isNameOfHours(unit)
}
const withoutUnit = (text: string, unit: string | undefined): string =>
  unit && text.toLowerCase().endsWith(unit) ? text.slice(0, -unit.length) : text

function makeCategoriesReader({ elementData }: ListElement): Read {
  // Of one name, the one that isn't archived.
  const categories = sortBy(elementData?.predefinedCategories ?? [], [each => !each.deprecated_at])
  const ids = new Map(categories.map(({ id, name }) => [foldName(name), id]))
  return cell => {
    const found = findNamed(undoDisarm(cell), name => ids.get(foldName(name)))
    return found && { categories: [...new Set(found)] }
  }
}

/** A ticked cell that was copied, and what sheets without ticks hold. */
const ticks = /^(?:[✓✔x1]|on)$/i
const noTicks = /^(?:0|off|aus)$/i

/** Null: no text fills such a field. */
const readersByType: {
  readonly [Name in FieldTypeName]: ((reading: Reading & { cells: readonly string[] }) => readonly Read[]) | null
} = {
  // Never read cell by cell: whether it holds markup shows in the whole column.
  Textfield: () => [],
  Number({ element, notation: { hasDecimalComma, region, isSeen }, cells }) {
    const ofField = notationOfField(element)
    const unit = findCommonUnit(cells, ofField)
    // Of $ 6, £ 8 and CHF 900 nobody may make 6, 8 and 900.
    const keyOf = (cell: string) => (ofField.currency ? '' : findCurrencyKey(cell, region))
    const areMixed = new Set(cells.map(keyOf).filter(Boolean)).size > 1
    return [hasDecimalComma, !hasDecimalComma].map(comma => {
      return cell => {
        if (areMixed && keyOf(cell)) return undefined
        const number = readNumber(withoutUnit(cell, unit), { ...ofField, hasDecimalComma: comma })
        if (number === undefined) return undefined
        const fitting = fitNumberToField(number, element)
        // Of 7.5 hours nobody may make 7 unseen.
        return isSeen || fitting === number ? { number: fitting } : undefined
      }
    })
  },
  Date({ notation, cells }) {
    const read = makeDateReader(notation, cells)
    return [
      cell => {
        const date = read(cell)
        return date && { endDate: null, duration: null, ...date }
      },
    ]
  },
  Link: ({ notation: { isSeen } }) => [link => (isSeen || isAddress(link) ? { link } : undefined)],
  Checkbox: () => [
    cell => {
      const checked = ticks.test(cell)
      return checked || noTicks.test(cell) ? { checked } : readCheckbox(cell)
    },
  ],
  Categories: ({ element }) => [makeCategoriesReader(element)],
  Persons: ({ findPeople }) => [
    cell => {
      const persons = findPeople?.(cell)
      return persons && { persons }
    },
  ],
  Formula: null,
  Files: null,
  References: ({ findEntries }) => [
    cell => {
      const references = findEntries?.(cell)
      return references && { references }
    },
  ],
  Hierarchy: null,
  Subentries: null,
  Dependencies: null,
  ...noStaticFields,
}

/** In some fields entries of the other list are only made, not chosen. */
export const canFillFromFile = (element: ListElement): boolean =>
  readersByType[typeNameOf(element)] !== null && !hasFormula(element) && element.elementData?.allowSearch !== false

/** Of labels, people and entries a field may hold only one. */
const hasRoom = ({ elementData }: ListElement, value: Value | undefined): boolean =>
  elementData?.multiple !== false || !Object.values(value ?? {}).some(part => Array.isArray(part) && part.length > 1)

export function readForField(texts: readonly string[], reading: Reading): FieldColumn {
  const { element, notation } = reading
  const type = typeNameOf(element)
  if (type === 'Textfield')
    return { ...readTexts(texts, { mayBeMarkup: !element.isPrimary && !notation.isSeen }), unread: [] }
  const cells = texts.map(text => text.trim())
  const readWith = (read: Read): FieldColumn => {
    const values = cells.map(cell => {
      const value = cell ? read(cell) : undefined
      return hasRoom(element, value) ? value : undefined
    })
    return { values, unread: cells.flatMap((cell, row) => (cell && !values[row] ? row : [])) }
  }
  let best: FieldColumn | undefined
  for (const read of readersByType[type]?.({ ...reading, cells }) ?? []) {
    const column = readWith(read)
    if (!best || column.unread.length < best.unread.length) best = column
    if (!column.unread.length) break
  }
  return best ?? readWith(() => undefined)
}
