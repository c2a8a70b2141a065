/** Lays out documents in a thread of its own: thousands of rows take a while, and can be given up. */
import pdfMake from 'pdfmake/build/pdfmake'
import fonts from 'pdfmake/build/vfs_fonts'
import type { SimpleExport } from '#contract/list-exchange'
import { describeOutline } from '#shared/exchange/outline-paper'
import { drawMissingLetters } from './device-letters'
import type { PdfDefinition } from './draw-pdf'
import { tableLayouts } from './layouts'
import { describeTable, type PdfTable } from './pdf-table'

export type PdfAnswer = { blob: Blob } | { error: string }

self.addEventListener('message', async ({ data }: MessageEvent<PdfDefinition | PdfTable | SimpleExport>) => {
  let answer: PdfAnswer
  try {
    pdfMake.addVirtualFileSystem(fonts)
    pdfMake.addTableLayouts(tableLayouts)
    const paper = 'rows' in data ? describeTable(data) : 'entries' in data ? describeOutline(data) : data
    const document = pdfMake.createPdf({
      ...(await drawMissingLetters(paper)),
      // A heading never stands alone at the foot of a page.
      pageBreakBefore: ({ headlineLevel }, nodes) =>
        headlineLevel === 1 && nodes.getFollowingNodesOnPage().length === 0,
    })
    answer = { blob: await document.getBlob() }
  } catch (error) {
    answer = { error: error instanceof Error ? error.message : String(error) }
  }
  self.postMessage(answer)
})
