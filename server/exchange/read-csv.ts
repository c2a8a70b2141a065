/**
 * A CSV text as the fields and values that a list would get from it. Preview and import both go by this, so they agree.
 */
import { maxBy } from 'es-toolkit'
import { type CsvPreview, exchangeLimits } from '#contract/list-exchange'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { undoDisarm } from '#shared/exchange/cells'
import { withEqualLineEnds } from '#shared/exchange/line-ends'
import { type Column, readColumn, readTexts } from '#shared/exchange/read-column'
import { notationOf, wordsFor } from './notation'

interface CsvFile {
  csvString: string
  delimiter?: string
  shouldUseFirstRowAsHeader?: boolean
}
export interface NamedColumn extends Column {
  name: string
  cells: string[]
  isPrimary?: boolean
}
export interface Sheet {
  delimiter: string
  rowCount: number
  columns: NamedColumn[]
}

const unreadable = (description: string) => new TavrikError('SPREADSHEET_PARSING_ERROR', description, description)

/** Colons and blanks stand in ordinary texts too often to be guessed. */
const usualDelimiters = [',', ';', '\t']

async function readRows({ csvString, delimiter: asked = 'automatic' }: CsvFile) {
  const { default: parser } = await import('papaparse')
  const csv = withEqualLineEnds(csvString)
  const parse = (delimiter: string, preview = 0) =>
    parser.parse<string[]>(csv, { delimiter, preview, skipEmptyLines: true })
  /** The right one splits the first row, and the next ones alike. */
  function rate(delimiter: string): number {
    const { data, errors } = parse(delimiter, 50)
    const width = data[0]?.length ?? 0
    if (width < 2) return errors.length ? -1 : 0
    return (data.filter(row => row.length === width).length / data.length + width / 1000) / (errors.length + 1)
  }
  const delimiter = asked === 'automatic' ? (maxBy(usualDelimiters, rate) as string) : asked
  return { ...parse(delimiter), delimiter }
}

/** The first column of texts, else of any words, else the first. */
function withTitles(columns: NamedColumn[]): NamedColumn[] {
  const first = (type: Column['type']) => columns.find(column => column.type === type && column.values.some(Boolean))
  const [leftmost] = columns
  const titles = (leftmost?.type === 'Textfield' && leftmost) || first('Textfield') || first('Categories') || leftmost
  return columns.map(column =>
    column === titles
      ? { name: column.name, cells: column.cells, ...readTexts(column.cells, { mayBeMarkup: false }), isPrimary: true }
      : column,
  )
}

export async function readCsv(file: CsvFile, user: User): Promise<Sheet> {
  const words = wordsFor(user)
  const { data, errors, delimiter } = await readRows(file)
  if (errors[0]) throw unreadable(words.wrongQuotes((errors[0].row ?? 0) + 1))
  if (!data.length) throw unreadable(words.isEmpty)
  const [names = [], rows] = file.shouldUseFirstRowAsHeader ? [data[0], data.slice(1)] : [[], data]
  const width = data.reduce((widest, row) => Math.max(widest, row.length), 0)
  if (
    rows.length > exchangeLimits.rows ||
    width > exchangeLimits.columns ||
    rows.length * width > exchangeLimits.cells
  ) {
    throw unreadable(words.tooLarge(exchangeLimits))
  }
  const notation = notationOf(user)
  const columns = Array.from({ length: width }, (_, place): NamedColumn => {
    const cells = rows.map(row => row[place] ?? '')
    return {
      name: undoDisarm(names[place] ?? '').trim() || words.column(place + 1),
      cells,
      ...readColumn(cells, notation),
    }
  })
  return { delimiter, rowCount: rows.length, columns: withTitles(columns) }
}

export function previewOf({ delimiter, rowCount, columns }: Sheet, name: string): CsvPreview {
  const showCell = ({ values, cells }: NamedColumn, row: number) => {
    const value = values[row]
    return value ? (value.number ?? value.date ?? value.checked ?? undoDisarm(cells[row] ?? '')) : null
  }
  return {
    name,
    delimiter,
    rowCount,
    columns: columns.map(({ name, type, elementData = {}, isPrimary = false }) => {
      const isChecklists = type === 'checklists'
      return { name, elementcategoryName: isChecklists ? 'Textfield' : type, elementData, isPrimary, isChecklists }
    }),
    rows: Array.from({ length: Math.min(rowCount, exchangeLimits.previewRows) }, (_, row) =>
      columns.map(column => showCell(column, row)),
    ),
  }
}
