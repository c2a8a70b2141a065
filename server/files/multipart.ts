/** Reads a form as it arrives, so that a large file never lies in memory as a whole. */
import { TavrikError } from '#shared/errors/errors'

export interface FormPart {
  name: string
  /** Absent for a plain field. */
  fileName?: string
  mimetype?: string
  /** What was not read of it when the next part is asked for is skipped. */
  body: AsyncGenerator<Buffer>
}

const longestText = 16_384

export async function* partsOf(chunks: AsyncIterable<Uint8Array>, contentType: string): AsyncGenerator<FormPart> {
  const [, quoted, plain] = /^multipart\/form-data;.*\bboundary=(?:"([^"]+)"|([^;\s]+))/i.exec(contentType) ?? []
  const boundary = quoted ?? plain
  if (!boundary) throw new TavrikError('BAD_REQUEST', 'Expected a form')
  const { take, until } = readerOf(chunks)
  const delimiter = Buffer.from(`\r\n--${boundary}`)
  await textOf(until(delimiter))
  // Behind the last delimiter stand two hyphens, behind the others the end of their line.
  while ((await take(2)).toString() !== '--') {
    const head = await textOf(until(Buffer.from('\r\n\r\n')))
    const inHead = (pattern: RegExp) => pattern.exec(head)?.[1]?.replace(/%22|%0D|%0A/gi, decodeURIComponent)
    const body = until(delimiter)
    yield {
      name: inHead(/^content-disposition:.*?\bname="([^"]*)"/im) ?? '',
      fileName: inHead(/^content-disposition:.*?\bfilename="([^"]*)"/im),
      mimetype: inHead(/^content-type:\s*([^\s;]+)/im),
      body,
    }
    for await (const _ of body);
  }
}

/** A plain field, or anything else that is short. */
export async function textOf(body: AsyncIterable<Buffer>): Promise<string> {
  const pieces: Buffer[] = []
  let size = 0
  for await (const piece of body) {
    size += piece.length
    if (size > longestText) throw new TavrikError('BAD_REQUEST', 'A field of the form is too long')
    pieces.push(piece)
  }
  return Buffer.concat(pieces).toString()
}

function readerOf(chunks: AsyncIterable<Uint8Array>) {
  const source = chunks[Symbol.asyncIterator]()
  // The first delimiter stands at the beginning, without the end of a line before it.
  let held = Buffer.from('\r\n')
  const holdMore = async () => {
    const { done, value } = await source.next()
    if (done) throw new TavrikError('BAD_REQUEST', 'The form ends too early')
    held = Buffer.concat([held, value])
  }
  return {
    async take(length: number): Promise<Buffer> {
      while (held.length < length) await holdMore()
      const taken = held.subarray(0, length)
      held = held.subarray(length)
      return taken
    },
    /**
     * What comes before the delimiter, piece by piece. A delimiter may arrive in two pieces itself: its length stays
     * held.
     */
    async *until(delimiter: Buffer): AsyncGenerator<Buffer> {
      for (;;) {
        const at = held.indexOf(delimiter)
        const end = at < 0 ? Math.max(0, held.length - delimiter.length + 1) : at
        if (end > 0) yield held.subarray(0, end)
        held = held.subarray(at < 0 ? end : end + delimiter.length)
        if (at >= 0) return
        await holdMore()
      }
    },
  }
}
