import { setImmediate as nextTurn } from 'node:timers/promises'
import { chunk } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { disarm } from '#shared/exchange/cells'
import type { ExportColumn } from './columns'

/** Others have their turn after so many. */
const rowsAtOnce = 1000

/** A first row of names, then a row an entry. Negative numbers are the only cells that begin like a formula. */
export async function writeCsv(
  entries: readonly ListEntry[],
  columns: readonly ExportColumn[],
  options: { delimiter?: string; quoted?: boolean },
) {
  const { default: parser } = await import('papaparse')
  // A spreadsheet that expects another delimiter would begin a cell behind it.
  const quotes = options.quoted || ((cell: string) => /[,;\t] *[=+\-@]/.test(cell))
  const write = (rows: string[][]) => parser.unparse(rows, { delimiter: options.delimiter, quotes })
  const lines = [write([columns.map(({ name }) => disarm(name))])]
  for (const some of chunk(entries, rowsAtOnce)) {
    lines.push(
      write(some.map(entry => columns.map(({ write, isNumber }) => (isNumber ? write(entry) : disarm(write(entry)))))),
    )
    await nextTurn()
  }
  return lines.join('\r\n')
}
