const isBelowHeads = (row: string) => /^[ \t:|-]+$/.test(row)
const cellsOf = (row: string) =>
  row
    .split('|')
    .flatMap(cell => cell.trim() || [])
    .join(', ')

/** Tables of a markdown text as lines that people can read: the cells of each row, without the line below the heads. */
export const writeTablesPlainly = (markdown: string): string =>
  markdown.replace(/^\|.*\|[ \t]*$/gm, row => (isBelowHeads(row) ? '' : cellsOf(row)))
