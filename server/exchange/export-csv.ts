import type { ListEntry } from '#contract/entries'
import { disarm } from '#shared/exchange/cells'
import type { ExportColumn } from './columns'

/** A first row of names, then a row an entry. Negative numbers are the only cells that begin like a formula. */
export async function writeCsv(
  entries: readonly ListEntry[],
  columns: readonly ExportColumn[],
  options: { delimiter?: string; quoted?: boolean },
) {
  const { default: parser } = await import('papaparse')
  const rows = entries.map(entry =>
    columns.map(({ write, isNumber }) => (isNumber ? write(entry) : disarm(write(entry)))),
  )
  // A spreadsheet that expects another delimiter would begin a cell behind it.
  const quotes = options.quoted || ((cell: string) => /[,;\t] *[=+\-@]/.test(cell))
  return parser.unparse([columns.map(({ name }) => disarm(name)), ...rows], { delimiter: options.delimiter, quotes })
}
