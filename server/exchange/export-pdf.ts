/** An outline as a PDF, with Latin, Greek and Cyrillic letters: the server has no other font. The page draws the rest. */
import { createRequire } from 'node:module'
import library from 'pdfmake'
import type { SimpleExport } from '#contract/list-exchange'
import { describeOutline } from '#shared/exchange/outline-paper'

const fonts = createRequire(import.meta.url)('pdfmake/fonts/Roboto.js') as { Roboto: Record<string, string> }
library.setFonts(fonts)
library.setUrlAccessPolicy(() => false)
library.setLocalAccessPolicy(path => Object.values(fonts.Roboto).includes(path))

export const writePdf = (outline: SimpleExport): Promise<Buffer> =>
  library.createPdf(describeOutline(outline)).getBuffer()
