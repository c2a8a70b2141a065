/** Tables of HTML as tables of markdown, which know neither merged cells nor anything but text. */
import { escape as escapeHtml } from 'es-toolkit'

const unevenRows = 'All rows must have the same number of cells. Colspan is not supported.'
const unevenHeader = 'The header must contain the same number of cells as the other rows.'

/** As it stands between two bars: what would end the cell or become markup is written in another way. */
function readCell(cell: Element): string {
  const copy = cell.cloneNode(true) as Element
  for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith('\n')
  for (const paragraph of copy.querySelectorAll('p, div')) paragraph.append('\n')
  const text = (copy.textContent ?? '').trim().replace('\t', '')
  return escapeHtml(text)
    .replaceAll('&quot;', '"')
    .replaceAll('&#39;', "'")
    .replaceAll('|', '\\|')
    .replace(/\s*\n\s*/g, '<br>')
}

const writeRow = (cells: readonly string[]): string => `|${cells.map(cell => `${cell}|`).join('')}\n`

type ConvertedTable = { markdown: string } | { error: string }

export function convertTable(table: ParentNode): ConvertedTable {
  let header: string[] | undefined
  const rows: string[][] = []
  for (const row of table.querySelectorAll('tr')) {
    const headerCells = [...row.querySelectorAll(':scope > th')]
    if (!header && headerCells.length) {
      header = headerCells.map(readCell)
      continue
    }
    const cells = [...row.querySelectorAll(':scope > td')].map(readCell)
    if (!cells.length && !rows.length) continue
    if (rows[0] && rows[0].length !== cells.length) return { error: unevenRows }
    rows.push(cells)
  }
  const count = rows[0]?.length ?? 0
  if (header && header.length !== count) return { error: unevenHeader }
  const separator = `|${'--- |'.repeat(count)}\n`
  return { markdown: writeRow(header ?? Array(count).fill('')) + separator + rows.map(writeRow).join('') }
}
