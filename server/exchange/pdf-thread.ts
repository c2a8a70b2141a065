/** The thread that writes one PDF. */
import { type MessagePort, parentPort } from 'node:worker_threads'
import type { SimpleExport } from '#contract/list-exchange'
import { TavrikError } from '#shared/errors/errors'
import { log } from '../log'
import { writePdf } from './export-pdf'
import type { FromPdfThread } from './pdf-writer'

const port = parentPort as MessagePort

async function answer(outline: SimpleExport): Promise<void> {
  try {
    port.postMessage({ answer: new Uint8Array(await writePdf(outline)) } satisfies FromPdfThread)
  } catch (error) {
    log('Writing a PDF', error)
    port.postMessage({ error: TavrikError.from(error).toRecord() } satisfies FromPdfThread)
  }
}

port.once('message', answer)
port.postMessage('ready' satisfies FromPdfThread)
