/** The thread that reads one CSV file. */
import 'temporal-polyfill/global'
import { serialize } from 'node:v8'
import { type MessagePort, parentPort } from 'node:worker_threads'
import { TavrikError } from '#shared/errors/errors'
import { log } from '../log'
import { readCsv } from './read-csv'
import type { FromSheetThread, SheetQuestion } from './sheet-reader'

const port = parentPort as MessagePort

function read({ file, user, rows, ...known }: SheetQuestion): FromSheetThread {
  try {
    const { columns, ...sheet } = readCsv(file, user, known)
    const packed = columns.map(({ cells, values, ...column }) =>
      serialize({ ...column, cells: cells.slice(0, rows), values: values.slice(0, rows) }),
    )
    return { answer: { ...sheet, columns: packed } }
  } catch (error) {
    if (!(error instanceof TavrikError)) log('Reading a CSV file', error)
    return { error: TavrikError.from(error).toRecord() }
  }
}

port.once('message', (question: SheetQuestion) => port.postMessage(read(question)))
port.postMessage('ready' satisfies FromSheetThread)
