import type { TDocumentDefinitions } from 'pdfmake/interfaces'
import type { SimpleExport } from '#contract/list-exchange'
import type { PdfTable } from './pdf-table'
import type { PdfAnswer } from './pdf-worker'

/** Plain data: it goes to another thread, which no function can. */
export type PdfDefinition = Pick<
  TDocumentDefinitions,
  'content' | 'defaultStyle' | 'info' | 'pageMargins' | 'pageOrientation' | 'pageSize'
>

/** One thread a document. It ends with the answer, or as soon as nobody wants it any more. */
export async function drawPdf(paper: PdfDefinition | PdfTable | SimpleExport, signal?: AbortSignal): Promise<Blob> {
  signal?.throwIfAborted()
  const worker = new Worker(new URL('./pdf-worker.ts', import.meta.url), { type: 'module' })
  try {
    const answer = await new Promise<PdfAnswer>((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason))
      worker.onmessage = ({ data }) => resolve(data)
      worker.onerror = ({ message }) => reject(new Error(message))
      worker.postMessage(paper)
    })
    if ('error' in answer) throw new Error(answer.error)
    return answer.blob
  } finally {
    worker.terminate()
  }
}
