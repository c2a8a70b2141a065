import { text } from '#client/core'
import { readFileAsText } from '#client/files'
import { TavrikError } from '#shared/errors/errors'

/**
 * What spreadsheet programs call a CSV file differs from one computer to the next. Workbooks are taken, too: their
 * reading tells people to save them as CSV, where a refusal would name these types.
 */
export const csvTypes = [
  'text/*',
  'application/csv',
  'application/vnd.ms-excel',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  'application/vnd.oasis.opendocument.spreadsheet',
].join()

/** Whatever is larger is refused by the server, too. */
const maxBytes = 15 * 1024 * 1024

/** Says why a file can't be a CSV. */
export async function readCsvFile(file: File): Promise<string> {
  const refuse = (reason: string) => new TavrikError('SPREADSHEET_PARSING_ERROR', reason, reason)
  if (file.size > maxBytes) throw refuse(text('IMPORT.TOO_LARGE'))
  const csv = await readFileAsText(file)
  // Workbooks and pictures hold such characters, texts never do.
  if (csv.includes('\0')) throw refuse(text('IMPORT.NO_TEXT'))
  if (!csv.trim()) throw refuse(text('ORGANIZATION_USER_IMPORT_FILE_IS_EMPTY'))
  return csv
}
