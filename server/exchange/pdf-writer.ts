import type { SimpleExport } from '#contract/list-exchange'
import { makeReaderApart, type ReaderThreadMessage } from '../apart'

export type FromPdfThread = ReaderThreadMessage<Uint8Array<ArrayBuffer>>

/** A long list takes many seconds to be laid out on paper: nobody else waits for it. */
export const writePdfApart = makeReaderApart<SimpleExport, Uint8Array<ArrayBuffer>>({
  script: new URL(import.meta.url.endsWith('.ts') ? 'pdfs-from-source.mjs' : 'pdfs.js', import.meta.url),
  timeLimitMs: 120_000,
  tooMuch: 'This is too much for one PDF.',
})
