/** The rows of a file on their way into a list that is there. What its dialog shows, and what it changes. */
import { memoize } from 'es-toolkit'
import { makeReadableColumns, type ReadableColumn, type ReadCells } from '#client/controls'
import { keepTrying, ObservableValue, peek, type Scope, TavrikCSVService, text } from '#client/core'
import { describeError } from '#client/shell'
import type { NewEntry } from '#contract/entries'
import { exchangeLimits } from '#contract/list-exchange'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { findNotation, notationOf } from '#shared/exchange/find-notation'
import { joinTimes } from '#shared/exchange/join-times'
import { readColumn } from '#shared/exchange/read-column'
import { canFillFromFile } from '#shared/exchange/read-for-field'
import { withoutTitleLines } from '#shared/exchange/title-lines'
import { type FileColumn, findColumns, type Matching, makeEntries, matchByName } from './match-columns'
import { readCsvFile } from './read-csv-file'

interface Source {
  file?: File
  /** Null: it shows in the file. */
  delimiter: string | null
}
interface Sheet {
  source: Source
  rows: readonly (readonly string[])[]
  delimiter?: string | undefined
  problem?: string
}
export type SheetColumn = ReadableColumn<FileColumn>
export interface ImportedField extends ReadCells {
  element: ListElement
  column: SheetColumn
}

export function makeEntriesImport(scope: Scope, listId: number) {
  const { getUserSettings, getTimezone } = scope.service('AuthenticationService')
  const source$ = ObservableValue<Source>({ delimiter: null })
  const hasHeader$ = ObservableValue(true)
  const elements$ = ObservableValue<readonly ListElement[]>([])
  const chosen$ = ObservableValue<Matching>({})
  /** Whose unreadable cells are to stay empty: one new customer would keep all others from their orders. */
  const leftEmpty$ = ObservableValue<readonly ImportedField[]>([])

  const elements = scope.service('TavrikStore').elements({ listId })
  keepTrying(scope, () => elements.load().then(loaded => elements$.setValue(loaded)))()
  scope.own(elements.subscribe(({ elements: changed }) => elements$.setValue(changed)))
  const fields$ = scope.ComputedObservableValue(() => elements$.getValue().filter(canFillFromFile))

  const sheet$ = scope.AsyncComputedObservableValue([source$], readSheet, { source: peek(source$), rows: [] })
  // The same ones when somebody looks how it is without a header, and comes back.
  const columnsOf$ = scope.ComputedObservableValue([sheet$], ({ rows, delimiter }) =>
    memoize((hasHeader: boolean) => {
      const columns = findColumns(rows, hasHeader, number => text('ORGANIZATION_USER_IMPORT_COLUMN', { number }))
      const own = notationOf({ settings: getUserSettings(), timezone: getTimezone() })
      // As an import into a new list does it: the time beside a day becomes its time.
      const joined = hasHeader ? joinTimes(columns, cells => readColumn(cells, findNotation([cells], own))) : columns
      return makeReadableColumns(scope, joined, { delimiter })
    }),
  )
  const columns$ = scope.ComputedObservableValue([columnsOf$, hasHeader$], (columnsOf, hasHeader) =>
    columnsOf(hasHeader),
  )
  const matching$ = scope.ComputedObservableValue(() =>
    matchByName(columns$.getValue(), fields$.getValue(), chosen$.getValue()),
  )
  const matched$ = scope.ComputedObservableValue(() =>
    fields$.getValue().flatMap(element => {
      const column = columns$.getValue()[matching$.getValue()[element.uuid] ?? -1]
      return column ? { element, column } : []
    }),
  )
  const read$ = scope.AsyncComputedObservableValue(
    [matched$],
    async matched => {
      const read = matched.map(async ({ element, column }) => ({ element, column, ...(await column.readFor(element)) }))
      return { matched, filled: await Promise.all(read) }
    },
    { matched: peek(matched$), filled: [] as readonly ImportedField[] },
  )

  const isLeftEmpty = ({ element, column }: ImportedField) =>
    leftEmpty$.getValue().some(each => each.element.uuid === element.uuid && each.column === column)
  const failed$ = scope.ComputedObservableValue(() =>
    read$.getValue().filled.filter(each => each.unread.length > 0 && !isLeftEmpty(each)),
  )
  return {
    source$: source$.readOnly(),
    hasHeader$,
    /** Why the file can't be read. */
    problem$: scope.ComputedObservableValue(() => sheet$.getValue().problem),
    /** What is shown is still that of an earlier choice. */
    isReading$: scope.ComputedObservableValue(
      () => sheet$.getValue().source !== source$.getValue() || read$.getValue().matched !== matched$.getValue(),
    ),
    fields$,
    columns$,
    /** The fields that have a column, at once; `filled$` follows with what they will hold. */
    matched$,
    filled$: scope.ComputedObservableValue(() => read$.getValue().filled),
    /** Those with cells that they can't take. Without an answer to that there are no entries. */
    failed$,
    entries$: scope.ComputedObservableValue((): NewEntry[] =>
      failed$.getValue().length ? [] : makeEntries(read$.getValue().filled),
    ),
    take: (file: File) => source$.setValue({ ...peek(source$), file }),
    divideBy: (delimiter: string | null) => source$.setValue({ ...peek(source$), delimiter }),
    match: ({ uuid }: ListElement, column: SheetColumn | null) =>
      chosen$.setValue({ ...peek(matching$), [uuid]: column && peek(columns$).indexOf(column) }),
    leaveEmpty: (field: ImportedField) => leftEmpty$.setValue([...peek(leftEmpty$), field]),
  }
}

async function readSheet(source: Source): Promise<Sheet> {
  const { file, delimiter } = source
  try {
    return { source, rows: [], ...(file && (await readRows(file, delimiter))) }
  } catch (error) {
    return { source, rows: [], problem: describeError(TavrikError.from(error)) }
  }
}

async function readRows(file: File, delimiter: string | null): Promise<Omit<Sheet, 'source'>> {
  const refuse = (reason: string) => new TavrikError('SPREADSHEET_PARSING_ERROR', reason, reason)
  const { data, errors, delimiter: found } = await TavrikCSVService.parse(await readCsvFile(file), { delimiter })
  // A file of one column has no delimiter that could be found.
  const error = errors.find(({ code }) => code !== 'UndetectableDelimiter')
  if (error) throw refuse(text('ORGANIZATION_USER_IMPORT_COULD_NOT_PARSE_FILE', { row: (error.row ?? 0) + 1 }))
  if (!data.length) throw refuse(text('ORGANIZATION_USER_IMPORT_FILE_IS_EMPTY'))
  const width = data.reduce((widest, row) => Math.max(widest, row.length), 0)
  const { rows, columns, cells } = exchangeLimits
  if (data.length > rows + 1 || width > columns || data.length * width > cells + width)
    throw refuse(text('IMPORT.TOO_MANY_ROWS', { rows, columns, cells }))
  return { rows: withoutTitleLines(data), delimiter: found }
}
