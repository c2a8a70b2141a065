/** `TavrikExcelService`: reads the sheets of a workbook. */
import { askOfficeWorker } from './ask-worker'

export type SheetValue = string | number | boolean | Date | null
export interface ExcelSheet {
  name: string
  rows: SheetValue[][]
}
export interface Workbook {
  Sheets: Readonly<Record<string, ExcelSheet>>
  /** In their order. */
  SheetNames: readonly string[]
}

export const TavrikExcelService = {
  async parseAsWorkbook({ buffer }: { buffer: ArrayBuffer }): Promise<Workbook> {
    // A workbook that cannot be read, or takes too long, rejects here.
    const sheets = (await askOfficeWorker({ kind: 'sheets', content: buffer })) as ExcelSheet[]
    // An object moves keys like "2" ahead of others, so only `SheetNames` keeps the order of the
    // sheets.
    return {
      Sheets: Object.fromEntries(sheets.map(sheet => [sheet.name, sheet])),
      SheetNames: sheets.map(({ name }) => name),
    }
  },
  // Hands out the rows themselves: changing them changes the workbook.
  getSheetAsTwoDimensionalArray: ({ sheet }: { sheet: ExcelSheet }): SheetValue[][] => sheet.rows,
}
