const maxTitleLines = 5
const isFilled = (cell: string | undefined): boolean => Boolean(cell?.trim())
const holdsNames = (row: readonly string[]): boolean => {
  const filled = row.filter(isFilled)
  return filled.length > 2 && filled.length > row.length / 2 && filled.every(cell => /^[^\d]*\p{L}/u.test(cell))
}

/** Banks write a line or two above the names of their columns. Those lines are no entries, and name nothing. */
export function withoutTitleLines(rows: readonly string[][]): string[][] {
  const first = rows.findIndex(row => row.slice(1).some(isFilled))
  const isTitled = first > 0 && first <= maxTitleLines && holdsNames(rows[first] ?? [])
  return rows.slice(isTitled ? first : 0)
}
