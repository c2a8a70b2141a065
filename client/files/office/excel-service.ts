/** `TavrikExcelService`: reads the sheets of a workbook. */
import { askOfficeWorker } from './ask-worker'

export type CellValue = string | number | boolean | Date | null
export interface Sheet {
  name: string
  rows: CellValue[][]
}
export interface Workbook {
  Sheets: Readonly<Record<string, Sheet>>
  /** In their order. */
  SheetNames: readonly string[]
}

export const TavrikExcelService = {
  async parseAsWorkbook({ buffer }: { buffer: ArrayBuffer }): Promise<Workbook> {
    const sheets = (await askOfficeWorker({ kind: 'sheets', content: buffer })) as Sheet[]
    return {
      Sheets: Object.fromEntries(sheets.map(sheet => [sheet.name, sheet])),
      SheetNames: sheets.map(({ name }) => name),
    }
  },
  getSheetAsTwoDimensionalArray: ({ sheet }: { sheet: Sheet }): CellValue[][] => sheet.rows,
}
