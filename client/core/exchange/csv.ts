/** `TavrikCSVService`: reads and writes CSV. The parser comes at its first use. */
import type { ParseConfig, ParseResult, UnparseConfig } from 'papaparse'
import { withEqualLineEnds } from '#shared/exchange/line-ends'
import type { Scope } from '../reactive/scope'
import { type TextKey, text } from '../text/texts'

export interface Delimiter {
  id: string
  /** None: the parser finds it out. */
  delimiter: string | null
  translateId: TextKey
  descriptionTranslateId?: TextKey
}

const automatic: Delimiter = {
  id: 'automatic',
  delimiter: null,
  translateId: 'CSV_IMPORT.IMPORT_PREVIEW.AUTOMATIC_DELIMITER',
}
const comma: Delimiter = {
  id: 'comma',
  delimiter: ',',
  translateId: 'CSV_DELIMITERS.COMMA',
  descriptionTranslateId: 'CSV_DELIMITERS_DESCRIPTION.COMMA',
}
const semicolon: Delimiter = {
  id: 'semicolon',
  delimiter: ';',
  translateId: 'CSV_DELIMITERS.SEMICOLON',
  descriptionTranslateId: 'CSV_DELIMITERS_DESCRIPTION.SEMICOLON',
}
const written: readonly Delimiter[] = [
  comma,
  semicolon,
  { id: 'colon', delimiter: ':', translateId: 'CSV_DELIMITERS.COLON' },
  { id: 'space', delimiter: ' ', translateId: 'CSV_DELIMITERS.SPACE' },
  { id: 'tabulator', delimiter: '\t', translateId: 'CSV_DELIMITERS.TABULATOR' },
]

const lazyLoad = async () => (await import('papaparse')).default

type ParseOptions = Pick<ParseConfig, 'preview' | 'skipEmptyLines' | 'quoteChar'> & {
  delimiter?: string | null
  encoding?: string
}

/** With the delimiter that was found. */
type Parsed = Pick<ParseResult<string[]>, 'data' | 'errors'> & { delimiter?: string }

export const TavrikCSVService = {
  lazyLoad,
  /** What the parser could bear is told in `errors`. It works in pieces, so that the page stays alive meanwhile. */
  async parse(input: string | File, { delimiter, encoding, ...options }: ParseOptions = {}): Promise<Parsed> {
    const parser = await lazyLoad()
    // Decoded whole: a letter of several bytes may lie across two pieces.
    const written = typeof input === 'string' ? input : new TextDecoder(encoding).decode(await input.arrayBuffer())
    const csv = withEqualLineEnds(written)
    const result: Parsed = { data: [], errors: [] }
    return new Promise((resolve, reject) => {
      const chunk = ({ data, errors, meta }: ParseResult<string[]>, handle: { pause(): void; resume(): void }) => {
        result.data = result.data.concat(data)
        result.errors = result.errors.concat(errors)
        result.delimiter = meta.delimiter
        handle.pause()
        setTimeout(() => handle.resume())
      }
      const config = {
        skipEmptyLines: true,
        ...options,
        delimiter: delimiter ?? '',
        chunkSize: 1 << 20,
        chunk,
        complete: () => resolve(result),
        error: reject,
      }
      if (csv === '') resolve(result)
      else parser.parse(csv as never, config as never)
    })
  },
  /** What a spreadsheet would run as a formula is written as a text. */
  stringify: async (data: { fields: string[]; data: unknown[][] }, options?: UnparseConfig): Promise<string> =>
    (await lazyLoad()).unparse(data, { escapeFormulae: true, ...options }),

  getParseDelimiters: (): readonly Delimiter[] => [automatic, ...written],
  getExportDelimiters: (): readonly Delimiter[] => written,
  /** Where the comma belongs to numbers, spreadsheets expect semicolons. */
  getDefaultExportDelimiter: (
    timeZone = Intl.DateTimeFormat().resolvedOptions().timeZone,
    region = navigator.language,
  ): Delimiter =>
    timeZone.startsWith('Europe/') || new Intl.NumberFormat(region).format(0.5).includes(',') ? semicolon : comma,
  getDelimiterSelectionDialog: (
    scope: Scope,
    { delimiters, selectedDelimiter }: { delimiters: readonly Delimiter[]; selectedDelimiter?: Delimiter },
  ) =>
    scope.service('TavrikUiDialogService').createDialog('TavrikUiSelectDialog', {
      options: delimiters,
      key: 'id',
      displayKey: 'translateId',
      translateOptions: true,
      titleTranslateId: 'DELIMITER',
      initialOption: selectedDelimiter,
      getSubTitleForOption: ({ descriptionTranslateId: key }: Delimiter) => key && text(key),
    }),
  /** Without the mark at its beginning, spreadsheets guess another encoding. */
  makeCSVBlob: (csv: string): Blob => new Blob(['\uFEFF', csv], { type: 'text/csv;charset=UTF-8' }),
}
