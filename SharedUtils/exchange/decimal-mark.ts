import { currencySign } from '../formats/currencies'
import { decimalPatterns, joinThousands } from '../formats/numbers'
import { areChapters } from './read-column'

const signs = new RegExp(`^${currencySign}\\s*|\\s*${currencySign}$`, 'gu')

/** Decimals would not all have three digits, beside whole hundreds that have none. */
function holdsThousands(column: readonly string[]): boolean {
  const filled = column.map(cell => cell.trim()).filter(Boolean)
  const withPoint = filled.filter(cell => /^[1-9]\d?\d?(\.\d{3})+$/.test(cell))
  const whole = filled.filter(cell => /^\d{1,3}$/.test(cell))
  const hundreds = whole.filter(cell => Number(cell) >= 100)
  return withPoint.length > 1 && hundreds.length > 1 && withPoint.length + whole.length === filled.length
}

/**
 * Rows are written in one way throughout: beside a price with a decimal comma, the point in a stock joins thousands, also
 * for somebody who writes decimals with it. The other way round nothing is certain: it may be a time, or a version.
 */
export function findDecimalComma(columns: readonly (readonly string[])[], own: boolean): boolean {
  if (own) return true
  let isFound = false
  for (const column of columns) {
    if (areChapters(column.map(cell => cell.trim()))) continue
    const isWrittenAs = (pattern: RegExp) =>
      column.every(cell => pattern.test(joinThousands(cell.trim().replace(signs, ''))))
    const hasPoint = isWrittenAs(decimalPatterns.POINT)
    const hasComma = isWrittenAs(decimalPatterns.COMMA)
    if (hasPoint && !hasComma) return false
    isFound ||= hasComma && (!hasPoint || holdsThousands(column))
  }
  return isFound
}
