import type { ListEntry } from '#contract/entries'
import { disarm } from '#shared/exchange/cells'
import { tellDecimals } from '#shared/formats/numbers'
import { divide } from '../core/formats'
import type { ExportColumn } from './columns'

/**
 * A first row of names, then a row an entry. Negative numbers are the only cells that begin like a formula. Whoever reads
 * the file may write decimals otherwise.
 */
export async function* writeCsv(
  entries: readonly ListEntry[],
  columns: readonly ExportColumn[],
  options: { delimiter?: string; quoted?: boolean },
): AsyncGenerator<string> {
  const { default: parser } = await import('papaparse')
  // A spreadsheet that expects another delimiter would begin a cell behind it.
  const quotes = options.quoted || ((cell: string) => /[,;\t] *[=+\-@]/.test(cell))
  const write = (rows: string[][]) => parser.unparse(rows, { delimiter: options.delimiter, quotes })
  yield write([columns.map(({ name }) => disarm(name))])
  for (const some of divide(entries)) {
    const rows = some.map(entry =>
      columns.map(({ write, isNumber }) => (isNumber ? tellDecimals(write(entry)) : disarm(write(entry)))),
    )
    yield `\r\n${write(rows)}`
  }
}
