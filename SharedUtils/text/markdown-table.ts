/** A bar behind an odd number of backslashes belongs to the cell. */
const cellEnd = /\|(?<=(?<!\\)(?:\\\\)*\|)/

/** The cells of one row of a markdown table; with `count` exactly that many. */
export function splitCellsForMarkdownRow(tableRow: string, count?: number): string[] {
  const cells = tableRow.split(cellEnd)
  if (!cells[0]?.trim()) cells.shift()
  if (cells.length && !cells.at(-1)?.trim()) cells.pop()
  if (count !== undefined) {
    cells.length = Math.min(cells.length, count)
    while (cells.length < count) cells.push('')
  }
  return cells.map(cell => cell.trim().replaceAll('\\|', '|'))
}
