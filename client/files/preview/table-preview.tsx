/** Tables of values and of spreadsheets, as far as a look at them needs. */
import { component, ObservableValue, TavrikCSVService, text } from '#client/core'
import { Tab, Tabs, writeNumber } from '#client/ui'
import { type SheetValue, TavrikExcelService, type Workbook } from '../office/excel-service'
import { readFileAsText } from '../read-files'
import { type BlobPreviewProps, Page, ReadBlob } from './page'

const maxColumns = 200
/** Below the first one, which is the head. */
const maxRows = 500

const Table = component<{ rows: readonly (readonly (SheetValue | undefined)[])[] }>(
  'tavrikTablePreview',
  ({ rows$ }, scope) => {
    const { dateLocale } = scope.service('FormatService')
    const { getUserSettings } = scope.service('AuthenticationService')
    function write(value: SheetValue | undefined): string {
      // Sheets know days and no zones: midnight in UTC is another day further west.
      if (value instanceof Date) return dateLocale(value.toISOString().slice(0, 10), false)
      return typeof value === 'number' ? writeNumber(value, getUserSettings().decimalFormat) : String(value ?? '')
    }
    return () => {
      const rows = rows$.getValue()
      const [head = [], ...body] = rows.slice(0, maxRows + 1).map(row => row.slice(0, maxColumns))
      const isCut = rows.length > maxRows + 1 || rows.some(row => row.length > maxColumns)
      return (
        <>
          {isCut && (
            <p class="tavrik-file-content__note">{text('FILES.PREVIEW.CUT', { rows: maxRows, columns: maxColumns })}</p>
          )}
          <table class="tavrik-file-content__table">
            <thead>
              <tr>
                {head.map((value, index) => (
                  <th key={index} scope="col">
                    {write(value)}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {body.map((row, index) => (
                <tr key={index}>
                  {row.map((value, column) => (
                    <td key={column} class={typeof value === 'number' ? 'ui-number' : undefined}>
                      {write(value)}
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </>
      )
    }
  },
)

async function readValues(blob: Blob): Promise<string[][]> {
  const { data, errors } = await TavrikCSVService.parse(await readFileAsText(blob), { preview: maxRows + 2 })
  // One column needs nothing between its values.
  const error = errors.find(({ type }) => type !== 'Delimiter')
  if (error) throw new Error(error.message)
  return data
}
const readWorkbook = async (blob: Blob): Promise<Workbook> =>
  TavrikExcelService.parseAsWorkbook({ buffer: await blob.arrayBuffer() })

export const TablePreview = ({ blob, action }: BlobPreviewProps) => (
  <Page>
    <ReadBlob blob={blob} action={action} read={readValues}>
      {rows => <Table rows={rows} />}
    </ReadBlob>
  </Page>
)

const Sheets = component<{ workbook: Workbook }>('tavrikSheetsPreview', ({ workbook$ }) => {
  const chosen$ = ObservableValue(workbook$.getValue().SheetNames[0] ?? '')
  return () => {
    const { Sheets, SheetNames } = workbook$.getValue()
    const sheet = Sheets[chosen$.getValue()]
    return (
      <>
        {SheetNames.length > 1 && (
          <Tabs label={text('FILES.PREVIEW.SHEETS')} value$={chosen$}>
            {SheetNames.map(name => (
              <Tab key={name} of={name}>
                {name}
              </Tab>
            ))}
          </Tabs>
        )}
        {sheet && <Table rows={TavrikExcelService.getSheetAsTwoDimensionalArray({ sheet })} />}
      </>
    )
  }
})

export const SheetsPreview = ({ blob, action }: BlobPreviewProps) => (
  <Page>
    <ReadBlob blob={blob} action={action} read={readWorkbook}>
      {workbook => <Sheets workbook={workbook} />}
    </ReadBlob>
  </Page>
)
