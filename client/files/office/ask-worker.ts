import { TavrikError } from '#shared/errors/errors'

export interface OfficeQuestion {
  kind: 'sheets' | 'document'
  content: ArrayBuffer
}
export type OfficeAnswer = { result: unknown } | { error: string }

const patienceMs = 30_000
/** What lies packed in such a file can be thousands of times as large. */
const maxUnpackedBytes = 256 * 1024 * 1024

/** By what the archive says of itself: nothing is unpacked for it. */
async function checkSize(content: ArrayBuffer): Promise<void> {
  const { unzipSync } = await import('fflate')
  let total = 0
  unzipSync(new Uint8Array(content), {
    filter({ originalSize }) {
      total += originalSize
      return false
    },
  })
  if (total > maxUnpackedBytes) throw new TavrikError('BAD_REQUEST', 'This file holds too much to be shown here')
}

/** One thread a question. It ends with the answer, or when that takes too long. */
export async function askOfficeWorker(question: OfficeQuestion): Promise<unknown> {
  await checkSize(question.content)
  const worker = new Worker(new URL('./office-worker.ts', import.meta.url), { type: 'module' })
  let timer = 0
  try {
    const answer = await new Promise<OfficeAnswer>((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data)
      worker.onerror = ({ message }) => reject(new Error(message))
      timer = window.setTimeout(() => reject(new TavrikError('TIMEOUT')), patienceMs)
      worker.postMessage(question)
    })
    if ('error' in answer) throw new TavrikError('BAD_REQUEST', answer.error)
    return answer.result
  } finally {
    clearTimeout(timer)
    worker.terminate()
  }
}
