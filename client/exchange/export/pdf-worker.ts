/** Lays out tables in a thread of its own: thousands of rows take a while, and can be given up. */
import pdfMake from 'pdfmake/build/pdfmake'
import fonts from 'pdfmake/build/vfs_fonts'
import { describeTable, type PdfTable, quietLayout } from './pdf-table'

export type PdfAnswer = { blob: Blob } | { error: string }

self.addEventListener('message', async ({ data }: MessageEvent<PdfTable>) => {
  let answer: PdfAnswer
  try {
    pdfMake.addVirtualFileSystem(fonts)
    pdfMake.addTableLayouts({ quiet: quietLayout })
    answer = { blob: await pdfMake.createPdf(describeTable(data)).getBlob() }
  } catch (error) {
    answer = { error: error instanceof Error ? error.message : String(error) }
  }
  self.postMessage(answer)
})
