/**
 * A CSV text as the fields and values that a list would get from it. Preview and import both go by this, so they agree.
 */
import { maxBy } from 'es-toolkit'
import parser from 'papaparse'
import { type CsvPreview, exchangeLimits } from '#contract/list-exchange'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { undoDisarm, untilEnd } from '#shared/exchange/cells'
import { findNotation, notationOf } from '#shared/exchange/find-notation'
import { joinTimes } from '#shared/exchange/join-times'
import { withEqualLineEnds } from '#shared/exchange/line-ends'
import { makePeopleFinder, type NamedPerson } from '#shared/exchange/people'
import { type ReadColumn, readColumn, readColumnOfHours, readTexts } from '#shared/exchange/read-column'
import { withoutTitleLines } from '#shared/exchange/title-lines'
import { areHours } from '#shared/text/hours'
import { type Translate, translatorFor } from '../texts'

export interface CsvFile {
  csvString: string
  delimiter?: string
  shouldUseFirstRowAsHeader?: boolean
  titleColumn?: number | null
}
export interface NamedColumn extends ReadColumn {
  name: string
  cells: string[]
  isPrimary?: boolean
}
export interface CsvSheet {
  delimiter: string
  rowCount: number
  columns: NamedColumn[]
}

export const unreadable = (description: string) =>
  new TavrikError('SPREADSHEET_PARSING_ERROR', description, description)

/** Colons and blanks stand in ordinary texts too often to be guessed. */
const usualDelimiters = [',', ';', '\t']

/** So much of a text shows how it is written. */
const sampleLength = 50_000

/**
 * Where a text can't be read, or is too large: told before anything is made of it, since the parser notes each fault and
 * each cell of a line without end.
 */
function findFault(csv: string, delimiter: string): { row: number; isTooLarge: boolean } | undefined {
  const isEnd = (place: number) => place >= csv.length || csv[place] === '\n' || csv.startsWith(delimiter, place)
  let [row, columns, cells] = [1, 0, 0]
  /** Empty lines and doubled quotation marks take the parser as long as a cell. */
  let others = 0
  for (let place = 0; place < csv.length; ) {
    const start = place
    if (csv[place] === '"') {
      place = csv.indexOf('"', place + 1)
      while (place > 0 && csv[place + 1] === '"') {
        others++
        place = csv.indexOf('"', place + 2)
      }
      if (place < 0) return { row, isTooLarge: false }
      place++
      while (csv[place] === ' ' && !isEnd(place)) place++
      if (!isEnd(place)) return { row, isTooLarge: false }
    }
    while (!isEnd(place)) place++
    const isEmptyLine = columns === 0 && place === start && !csv.startsWith(delimiter, place)
    if (isEmptyLine) {
      others++
    } else {
      columns++
      cells++
    }
    // The first row may hold names.
    if (columns > exchangeLimits.columns || row > exchangeLimits.rows + 1 || cells + others > 2 * exchangeLimits.cells)
      return { row, isTooLarge: true }
    if (csv.startsWith(delimiter, place)) {
      place += delimiter.length
      continue
    }
    place++
    if (!isEmptyLine) row++
    columns = 0
  }
  return undefined
}

function readRows({ csvString, delimiter: asked = 'automatic' }: CsvFile, translate: Translate) {
  const csv = withEqualLineEnds(csvString.replace(/^\uFEFF/, ''))
  const sample = csv.length > sampleLength ? csv.slice(0, csv.lastIndexOf('\n', sampleLength) + 1 || sampleLength) : csv
  const parse = (text: string, delimiter: string, preview = 0) =>
    parser.parse<string[]>(text, { delimiter, preview, skipEmptyLines: 'greedy' })
  /** The right one splits the first row, and the next ones alike. */
  function rate(delimiter: string): number {
    const { data: lines, errors } = parse(sample, delimiter, 50)
    const data = withoutTitleLines(lines)
    const width = data[0]?.length ?? 0
    if (width < 2) return errors.length ? -1 : 0
    return (data.filter(row => row.length === width).length / data.length + width / 1000) / (errors.length + 1)
  }
  const delimiter = asked === 'automatic' ? (maxBy(usualDelimiters, rate) as string) : asked
  const fault = findFault(csv, delimiter)
  if (fault)
    throw unreadable(
      fault.isTooLarge
        ? translate('EXCHANGE.TOO_LARGE', exchangeLimits)
        : translate('EXCHANGE.WRONG_QUOTES', { row: fault.row }),
    )
  return { ...parse(csv, delimiter), delimiter }
}

/** As the names of columns say it: "Art.-Nr.", "Order number", "N° client", "Номер заказа". */
const numberings = [
  /(^|[^\p{L}])(no|ean|gtin|isbn|sku|plz|zip|cep|id|siret|siren|nif|iban|tel|tél|fax|mobile?|gsm)\.?$/iu,
  /(nr\.?|nummer|number|code|postleitzahl|telefono?|teléfono|téléphone|telefone|phone|handy|индекс|телефон)$/iu,
  /(№|番号|編號|编号|번호|電話|电话|전화)$/u,
  /^(n[°º]|numéro|номер|código|codice|code|cellulare|celular|móvil|matricola)(?!\p{L})/iu,
  // In small letters it is a limit.
  /^(CAP|CP)$/,
]
const isCalledNumbering = (name: string): boolean => numberings.some(each => each.test(name))

/** Nobody adds up article numbers, nor reads 100,114. Shorter ones look alike either way, and are sorted as numbers. */
const isNumbering = ({ name, type, cells }: NamedColumn): boolean =>
  type === 'Number' && isCalledNumbering(name) && cells.every(cell => /^(\d{4,})?$/.test(cell.trim()))

const holdsTimes = ({ cells }: NamedColumn): boolean => cells.every(cell => /^(\d\d?:\d\d.*)?$/.test(cell.trim()))

/** Tiny ones are texts, such as 3.2E-09. */
const holdsMeasures = ({ cells }: NamedColumn): boolean =>
  cells.every(cell => /^(-?\d+([.,]\d+)?(e[+-]\d+)?)?$/i.test(cell.trim())) && cells.some(cell => /[.,e]/i.test(cell))

/** 1, 1.1, 1.1.1: where a task stands in a plan. */
const holdsChapters = ({ cells }: NamedColumn): boolean =>
  /^1\.?$/.test(cells[0]?.trim() ?? '') &&
  cells.every(cell => /^(\d+(\.\d+)*\.?)?$/.test(cell.trim())) &&
  cells.some(cell => /\d\.\d/.test(cell))

/** Numbers that rise from row to row, such as those of rooms. Shorter ones only count the rows. */
const isRisingNumber = ({ cells }: NamedColumn): boolean =>
  cells.every((cell, row) => /^\d{3,}$/.test(cell.trim()) && (row === 0 || Number(cell) > Number(cells[row - 1])))

/** Rooms that are called after their kind are all called "Double". */
const repeatsMostly = ({ cells }: NamedColumn): boolean => new Set(cells).size <= cells.length / 2

/** Of makers who each number their parts in a way of their own, some not at all. */
const holdsCodes = ({ name, type, cells }: NamedColumn): boolean =>
  type === 'Textfield' && isCalledNumbering(name) && cells.every(cell => /^\S*$/.test(cell.trim()))

/** As issue trackers number what they hold, SHOP-12, and museums, 000042. */
const holdsKeys = (column: NamedColumn): boolean =>
  holdsCodes(column) ||
  (column.type === 'Textfield' && column.cells.every(cell => /^([A-Z][A-Z\d]*-)?\d+$/.test(cell.trim())))

/** Some languages write no blanks between them. */
const severalWords = /\p{L}{2}\s+\p{L}{2}|[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}]{4}/u
/** "Vase" says more than 000042. */
const oneWord = /^\p{L}{3}|[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}]/u

/** People and firms are called by it, also where families share one. */
const names = /name$|^(nom|nombre|apellido|nome|cognome|sobrenome|фамилия|имя|фио)|姓名|名前|氏名|이름|성명/iu
const isName = (column: NamedColumn): boolean =>
  names.test(column.name) &&
  (column.type === 'Textfield' || column.type === 'Categories') &&
  new Set(column.cells).size > column.cells.length / 4 &&
  column.cells.every(cell => cell.trim())

/** Where somebody lives or gets their letters doesn't say who they are. */
const addresses =
  /mail$|street|address|stra(ß|ss)e$|str\.$|adresse$|anschrift$|^(rue|calle|dirección|via|indirizzo|rua|endereço|адрес|улица)|住所|地址|주소/iu
const isAddress = ({ name, cells }: Pick<NamedColumn, 'name' | 'cells'>): boolean =>
  addresses.test(name) || cells.filter(cell => /\S@\S/.test(cell)).length > cells.length / 2

/** A line in each row, few of them alike, and most with words: samples are not called by their barcodes or measures. */
const isSubject = ({ name, type, cells }: NamedColumn, words: RegExp): boolean =>
  type === 'Textfield' &&
  !isAddress({ name, cells }) &&
  new Set(cells).size > cells.length * 0.8 &&
  cells.every(cell => /^.{1,200}$/.test(cell.trim())) &&
  cells.filter(cell => words.test(cell)).length > cells.length / 2

const isSubjectBefore = (other: NamedColumn) => (column: NamedColumn) =>
  isSubject(column, oneWord) && new Set(column.cells).size > new Set(other.cells).size

/** Dishes come again. Stages do, too, but there are fewer of them. */
const differsOften = ({ type, cells }: NamedColumn): boolean =>
  type === 'Categories' && new Set(cells).size > cells.length / 4

/** Remarks that most rows lack name nothing. */
const isMostlyFilled = ({ cells }: NamedColumn): boolean => cells.filter(cell => cell.trim()).length > cells.length / 2

/**
 * The first column of texts, else of any words, else the first. Times, measures and chapters tell nobody what an entry is
 * about, nor do words that most rows share where each has a number, nor keys where each has a subject.
 */
function findTitles(columns: readonly NamedColumn[]): NamedColumn | undefined {
  const named = columns.filter(column => !holdsMeasures(column) && !holdsChapters(column))
  const first = (type: ReadColumn['type'], isFit = (column: NamedColumn) => column.values.some(Boolean)) =>
    named.find(column => column.type === type && isFit(column) && !holdsTimes(column))
  const [leftmost] = columns
  const others = leftmost && holdsKeys(leftmost) ? columns.slice(1) : []
  const isNumbered = leftmost && (holdsCodes(leftmost) || leftmost.cells.every(cell => /^\d+$/.test(cell.trim())))
  const described = others.find(column => isSubject(column, severalWords))
  // Suppliers come again, what they deliver doesn't.
  const before = described && others.slice(0, others.indexOf(described)).find(isSubjectBefore(described))
  const subject =
    before ?? described ?? (isNumbered && (others.find(column => isSubject(column, oneWord)) ?? others.find(isName)))
  const text = first('Textfield', isMostlyFilled)
  const words =
    subject ||
    (named[0] === leftmost && leftmost?.type === 'Textfield' && leftmost) ||
    (leftmost && isName(leftmost) && leftmost) ||
    (leftmost && differsOften(leftmost) && !(text && isSubject(text, oneWord)) && leftmost) ||
    text ||
    first('Categories') ||
    first('Textfield')
  return words && !(leftmost && isRisingNumber(leftmost) && repeatsMostly(words)) ? words : leftmost
}

const asTitles = ({ name, cells }: NamedColumn): NamedColumn => ({
  name,
  cells,
  ...readTexts(cells, { mayBeMarkup: false }),
  isPrimary: true,
})

const regionIn = (languages: string | null | undefined) =>
  /^(?:[a-z]{2,3},)?[a-z]{2,3}-([A-Z]{2})\b/.exec(languages ?? '')?.[1]

/** `people`: those whom a column can name. `languages`: what the browser asks for. */
export function readCsv(
  file: CsvFile,
  user: Pick<User, 'settings' | 'timezone'>,
  { people, languages }: { people?: readonly NamedPerson[] | undefined; languages?: string | null } = {},
): CsvSheet {
  const translate = translatorFor(user)
  const { data: lines, errors, delimiter } = readRows(file, translate)
  const data = file.shouldUseFirstRowAsHeader ? withoutTitleLines(lines) : lines
  if (errors[0]) throw unreadable(translate('EXCHANGE.WRONG_QUOTES', { row: (errors[0].row ?? 0) + 1 }))
  if (!data.length) throw unreadable(translate('EXCHANGE.IS_EMPTY'))
  const [names = [], rows] = file.shouldUseFirstRowAsHeader ? [data[0], data.slice(1)] : [[], data]
  const width = data.reduce((widest, row) => Math.max(widest, row.length), 0)
  if (
    rows.length > exchangeLimits.rows ||
    width > exchangeLimits.columns ||
    rows.length * width > exchangeLimits.cells
  ) {
    throw unreadable(translate('EXCHANGE.TOO_LARGE', exchangeLimits))
  }
  const cellsByPlace = Array.from({ length: width }, (_, place) => rows.map(row => row[place] ?? ''))
  const notation = findNotation(cellsByPlace, { ...notationOf(user), region: regionIn(languages) }, delimiter)
  const given = cellsByPlace.flatMap((cells, place) => {
    const name = undoDisarm(names[place] ?? '').trim()
    // Spreadsheets also write what lies beside a table.
    if (!name && cells.every(cell => !cell.trim())) return []
    return [{ name: name || translate('EXCHANGE.COLUMN', { number: place + 1 }), cells }]
  })
  const findPeople = people && makePeopleFinder(people)
  const columns = joinTimes(given, cells => readColumn(cells, notation)).map(({ name, cells }): NamedColumn => {
    const column = areHours(name, cells) ? readColumnOfHours(cells) : readColumn(cells, notation, findPeople)
    return { name, cells, ...column }
  })
  // What the entries are called says more than their numbers, so that is found first.
  const titles = columns[file.titleColumn ?? -1] ?? findTitles(columns)
  const read = columns
    .map(column => (column === titles ? asTitles(column) : column))
    .map(column =>
      isNumbering(column) ? { name: column.name, cells: column.cells, ...readTexts(column.cells) } : column,
    )
  return { delimiter, rowCount: rows.length, columns: read }
}

export function previewOf({ delimiter, rowCount, columns }: CsvSheet, name: string): CsvPreview {
  const showCell = ({ values, cells }: NamedColumn, row: number) => {
    const value = values[row]
    if (value?.date && value.endDate) return `${value.date}${untilEnd}${value.endDate}`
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
