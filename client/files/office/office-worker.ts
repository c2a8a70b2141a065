/** Reads sheets and documents in a thread of its own: a huge or broken one holds up nobody, and can be given up. */
import mammoth from 'mammoth'
import readSheets from 'read-excel-file/web-worker'
import type { OfficeAnswer, OfficeQuestion } from './ask-worker'

const readers: Record<OfficeQuestion['kind'], (content: ArrayBuffer) => Promise<unknown>> = {
  sheets: async content => (await readSheets(content)).map(({ sheet, data }) => ({ name: sheet, rows: data })),
  document: async arrayBuffer => (await mammoth.convertToHtml({ arrayBuffer }, { externalFileAccess: false })).value,
}

self.addEventListener('message', async ({ data: { kind, content } }: MessageEvent<OfficeQuestion>) => {
  const answer: OfficeAnswer = await readers[kind](content).then(
    result => ({ result }),
    error => ({ error: error instanceof Error ? error.message : String(error) }),
  )
  self.postMessage(answer)
})
