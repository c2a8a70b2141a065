import { uniq } from 'es-toolkit'
import { isWithoutDecimals, tidyAmount } from '../formats/currencies'
import { decimalPatterns, tidyNumber } from '../formats/numbers'
import { withoutSign } from './read-number'

const withoutAnySign = (cell: string): string => withoutSign(tidyAmount(cell)) ?? ''

/** Decimals would not all have three digits, beside whole hundreds that have none. */
function holdsThousands(column: readonly string[]): boolean {
  const filled = column.map(cell => cell.trim()).filter(Boolean)
  const withPoint = filled.filter(cell => /^[1-9]\d?\d?(\.\d{3})+$/.test(cell))
  const whole = filled.filter(cell => /^\d{1,3}$/.test(cell))
  const hundreds = whole.filter(cell => Number(cell) >= 100)
  return withPoint.length > 1 && hundreds.length > 1 && withPoint.length + whole.length === filled.length
}

/** Yen and won have no decimals: in "¥105,600" the comma joins thousands, whoever reads the file. */
function findMarkOfThousands(column: readonly string[]): string | undefined {
  const filled = column.map(tidyAmount).filter(Boolean)
  if (!isWithoutDecimals(filled[0] ?? '')) return undefined
  const marks = filled.map(cell => /^-?\d{1,3}(?:([.,])\d{3})*$/.exec(withoutAnySign(cell)))
  return marks.every(Boolean) ? marks.find(found => found?.[1])?.[1] : undefined
}

const isWrittenAs = (column: readonly string[], pattern: RegExp): boolean =>
  column.every(cell => pattern.test(tidyNumber(withoutAnySign(cell))))

/** 1, 1.1, 1.2, 2: each is the next one of its part, or begins the next part. As numbers, 1.10 would be 1.1 once more. */
export function areChapters(cells: readonly string[]): boolean {
  const filled = cells.filter(Boolean)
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
const holdsChapters = (column: readonly string[]): boolean => areChapters(column.map(cell => cell.trim()))

/** Devices write rows such as "0.50,1.125". A decimal comma would stand between quotes. */
const isOfDevice = (columns: readonly (readonly string[])[], delimiter: string | undefined): boolean =>
  delimiter === ',' &&
  !columns.some(column => column.some(cell => cell.includes(','))) &&
  columns.some(
    column =>
      !holdsChapters(column) &&
      isWrittenAs(column, decimalPatterns.POINT) &&
      !isWrittenAs(column, decimalPatterns.COMMA),
  )

/**
 * Where a decimal comma is usual, files have semicolons between their columns: beside commas there, "1,200" is more than a
 * thousand, unless another column has decimals behind its comma. "1,240.5" says so in any file.
 */
function hasForeignThousands(columns: readonly (readonly string[])[], delimiter: string | undefined): boolean {
  const plain = columns.map(column => column.map(cell => tidyNumber(withoutAnySign(cell))))
  const numbers = plain.filter(column => !holdsChapters(column) && column.some(cell => cell.includes(',')))
  if (numbers.some(column => isWrittenAs(column, decimalPatterns.COMMA) && !isWrittenAs(column, decimalPatterns.POINT)))
    return false
  const grouped = delimiter === ',' ? /^[+-]?[1-9]\d{0,2}(,\d{3})+(\.\d+)?$/ : /^[+-]?[1-9]\d{0,2}(,\d{3})+\.\d+$/
  return numbers.some(column => isWrittenAs(column, decimalPatterns.POINT) && column.some(cell => grouped.test(cell)))
}

/** "12,000" */
const joinsThousands = (column: readonly string[]): boolean =>
  isWrittenAs(column, decimalPatterns.POINT) && column.some(cell => /\d,\d{3}(?!\d)/.test(cell))

/** "2,3" may name two of something: amounts have their cents in each cell. */
const areAmounts = (column: readonly string[]): boolean =>
  column.every(cell => !cell.trim() || /,(?:\d\d|[-–—])(?!\d)/.test(cell))

/**
 * Rows are written in one way throughout: beside a price with a decimal comma, the point in a stock joins thousands, also
 * for somebody who writes decimals with it. The other way round nothing is certain, but in a file with commas between its
 * columns: it may be a time, or a version.
 */
export function findDecimalComma(
  columns: readonly (readonly string[])[],
  own: boolean,
  /** Of the file that they come from. */
  delimiter?: string,
): boolean {
  const ofThousands = columns.map(findMarkOfThousands).find(Boolean)
  if (ofThousands) return ofThousands === '.'
  if (own) return !isOfDevice(columns, delimiter) && !hasForeignThousands(columns, delimiter)
  const isForeign = delimiter !== undefined && delimiter !== ','
  let isFound = false
  for (const column of columns) {
    if (holdsChapters(column)) continue
    const hasPoint = isWrittenAs(column, decimalPatterns.POINT)
    const hasComma = isWrittenAs(column, decimalPatterns.COMMA)
    if (hasPoint && !hasComma) return false
    isFound ||= hasComma && (hasPoint ? isForeign && holdsThousands(column) : delimiter === ';' || areAmounts(column))
  }
  return isFound && !(delimiter !== ';' && columns.some(joinsThousands))
}
