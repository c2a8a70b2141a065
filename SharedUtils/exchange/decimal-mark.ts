/** What columns say of how the decimals in all of their table are written. */
import { uniq } from 'es-toolkit'
import { isWithoutDecimals, tidyAmount } from '../formats/currencies'
import { decimalPatterns, tidyNumber } from '../formats/numbers'
import { withoutSign } from './read-number'

type Mark = ',' | '.'

const withoutAnySign = (cell: string): string => withoutSign(tidyAmount(cell)) ?? ''

/** Decimals would not all have three digits, beside whole hundreds that have none. */
function holdsThousands(column: readonly string[]): boolean {
  const withPoint = column.filter(cell => /^[1-9]\d?\d?(\.\d{3})+$/.test(cell))
  const whole = column.filter(cell => /^\d{1,3}$/.test(cell))
  const hundreds = whole.filter(cell => Number(cell) >= 100)
  return withPoint.length > 1 && hundreds.length > 1 && withPoint.length + whole.length === column.length
}

/** Yen and won have no decimals: in "¥105,600" the comma joins thousands, whoever reads the file. */
function findMarkOfThousands(column: readonly string[]): string | undefined {
  const filled = column.map(tidyAmount)
  if (!isWithoutDecimals(filled[0] ?? '')) return undefined
  const marks = filled.map(cell => /^-?\d{1,3}(?:([.,])\d{3})*$/.exec(withoutAnySign(cell)))
  return marks.every(Boolean) ? marks.find(found => found?.[1])?.[1] : undefined
}

const isWrittenAs = (column: readonly string[], pattern: RegExp): boolean =>
  column.every(cell => pattern.test(tidyNumber(withoutAnySign(cell))))

/** Where 4.10 stands behind 4.9, or beside 4.1, it is the tenth one. As a number it would be 4.1 once more. */
function holdTenth(cells: readonly string[]): boolean {
  const all = new Set(cells)
  return cells.some((cell, place) => {
    const [, part] = /^(\d{1,3}\.)10$/.exec(cell) ?? []
    return part && (cells[place - 1] === `${part}9` || all.has(`${part}1`))
  })
}

/** 1, 1.1, 1.2, 2: each is the next one of its part, or begins the next part. */
export function areChapters(cells: readonly string[]): boolean {
  const filled = cells.filter(Boolean)
  if (holdTenth(filled)) return true
  const begins = /^1(\.[01])?$/.test(filled[0] ?? '')
  if (!begins || filled.length < 4 || !filled.every(cell => /^\d{1,3}(\.\d\d?)?$/.test(cell))) return false
  const steps = filled.slice(1).map((cell, place) => {
    const before = filled[place] as string
    const [part = 0, chapter = 0] = cell.split('.').map(Number)
    const [lastPart = 0, lastChapter = 0] = before.split('.').map(Number)
    const isNext = part === lastPart ? chapter === lastChapter + 1 : part === lastPart + 1 && chapter <= 1
    return isNext && (Number(cell) - Number(before)).toFixed(2)
  })
  // What grows evenly was measured or counted: 1.0, 1.1, 1.2
  return !steps.includes(false) && uniq(steps).length > 1
}

/** Tasks 2,3 and seats 12,14: where each number is greater than the one before, nobody knows whether it is one. */
export const mayBeLists = (cells: readonly string[]): boolean =>
  cells.every(cell => {
    const numbers = cell.split(',')
    return numbers.every(
      (number, place) => /^(?:[1-9]\d{0,2})?$/.test(number) && (!place || Number(number) > Number(numbers[place - 1])),
    )
  })

const cents = /,(?:\d\d|[-–—])(?!\d)/

/** Devices write rows such as "0.50,1.125", with as many decimals in each. Versions differ in that. */
const areMeasures = (column: readonly string[]): boolean =>
  column.length > 1 && uniq(column.map(cell => cell.split('.')[1]?.length)).length === 1

/**
 * What stands before the decimals, where each cell of the column is clear. Points stand in versions, times and chapters,
 * too, and commas in lists, but for those who write decimals with one. What can be read in both ways is told by what divides
 * the columns: where a decimal comma is usual, semicolons.
 */
function findMark(column: readonly string[], own: Mark, delimiter: string | undefined): Mark | undefined {
  if (!column.length || areChapters(column)) return undefined
  const ofThousands = findMarkOfThousands(column)
  if (ofThousands) return ofThousands === '.' ? ',' : '.'
  const hasPoint = isWrittenAs(column, decimalPatterns.POINT)
  const hasComma = isWrittenAs(column, decimalPatterns.COMMA)
  if (hasPoint && hasComma) {
    if (delimiter === ',') return column.some(cell => /\d,\d{3}(?!\d)/.test(cell)) ? '.' : undefined
    return delimiter !== undefined && holdsThousands(column) ? ',' : undefined
  }
  if (hasComma) return own === ',' || (column.every(cell => cents.test(cell)) && !mayBeLists(column)) ? ',' : undefined
  const isClear = column.some(cell => /\d,\d{3}\.\d/.test(cell)) || (delimiter === ',' && areMeasures(column))
  return hasPoint && isClear ? '.' : undefined
}

/**
 * Rows are written in one way throughout: as the person who reads them does it, unless a column says otherwise and none
 * says the same.
 */
export function findDecimalComma(
  columns: readonly (readonly string[])[],
  /** Of that person. */
  own: boolean,
  /** Of the file that they come from. */
  delimiter?: string,
): boolean {
  const [ownMark, otherMark]: readonly [Mark, Mark] = own ? [',', '.'] : ['.', ',']
  const marks = columns.map(column => {
    const filled = column.map(cell => cell.trim()).filter(Boolean)
    return findMark(filled, ownMark, delimiter)
  })
  return marks.includes(otherMark) && !marks.includes(ownMark) ? !own : own
}
