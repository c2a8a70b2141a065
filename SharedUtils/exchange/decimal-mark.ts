import { currencySign } from '../formats/currencies'
import { decimalPatterns, joinThousands } from '../formats/numbers'

const signs = new RegExp(`^${currencySign}\\s*|\\s*${currencySign}$`, 'gu')

/**
 * Rows are written in one way throughout: beside a price of 14,50 a stock of 1.260 is more than a thousand, also for
 * somebody who writes decimals with a point. The other way round nothing is certain: 19.30 may be a time, 2.10 a version.
 */
export function findDecimalComma(columns: readonly (readonly string[])[], own: boolean): boolean {
  if (own) return true
  let isFound = false
  for (const column of columns) {
    const isWrittenAs = (pattern: RegExp) =>
      column.every(cell => pattern.test(joinThousands(cell.trim().replace(signs, ''))))
    const hasPoint = isWrittenAs(decimalPatterns.POINT)
    const hasComma = isWrittenAs(decimalPatterns.COMMA)
    if (hasPoint && !hasComma) return false
    isFound ||= hasComma && !hasPoint
  }
  return isFound
}
