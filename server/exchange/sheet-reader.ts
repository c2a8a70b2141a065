/** Reads the CSV files that people bring. A long one takes seconds, and nobody else waits for it. */

import { deserialize } from 'node:v8'
import { exchangeLimits } from '#contract/list-exchange'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import type { NamedPerson } from '#shared/exchange/people'
import { makeReaderApart, type ReaderThreadMessage } from '../apart'
import { nextRound } from '../core/pieces'
import { translatorFor } from '../texts'
import { type CsvFile, type CsvSheet, type NamedColumn, readCsv, unreadable } from './read-csv'

export interface SheetQuestion {
  file: CsvFile
  user: Pick<User, 'id' | 'settings' | 'timezone'>
  /** Those whom a column can name. */
  people?: NamedPerson[] | undefined
  /** What the browser asks for. */
  languages: string | null
  /** So many rows are wanted. Without it, all. */
  rows?: number
}
/** Each column by itself: taking hundreds of thousands of values over at once holds others up as well. */
export type PackedSheet = Omit<CsvSheet, 'columns'> & { columns: Uint8Array[] }
export type FromSheetThread = ReaderThreadMessage<PackedSheet>

const readApart = makeReaderApart<SheetQuestion, PackedSheet>({
  script: new URL(import.meta.url.endsWith('.ts') ? 'sheets-from-source.mjs' : 'sheets.js', import.meta.url),
  timeLimitMs: 60_000,
  tooMuch: 'This file holds too much.',
})

/** In characters. Reading so many takes less time than a thread needs to begin. */
const maxReadHere = 50_000

export async function readSheet(question: SheetQuestion): Promise<CsvSheet> {
  const { file, user } = question
  if (file.csvString.length <= maxReadHere) return readCsv(file, user, question)
  const { columns: packed, ...sheet } = await readApart(question, { whose: user.id }).catch(error => {
    throw TavrikError.from(error).key === 'BAD_REQUEST'
      ? unreadable(translatorFor(user)('EXCHANGE.TOO_LARGE', exchangeLimits))
      : error
  })
  const columns: NamedColumn[] = []
  for (const column of packed) {
    await nextRound()
    columns.push(deserialize(column))
  }
  return { ...sheet, columns }
}
