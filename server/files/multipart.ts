/** Reads a form as it arrives, so that a large file never lies in memory as a whole. */
import { PassThrough, Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import Busboy from '@fastify/busboy'
import { TavrikError } from '#shared/errors/errors'
import { readBytes } from '../core/read-bytes'

export interface FormPart {
  name: string
  /** Absent for a plain field. */
  fileName?: string
  mimetype?: string
  /** What was not read of it when the next part is asked for is skipped. */
  body: AsyncIterable<Buffer>
}

const maxTextBytes = 16_384
const limits = { fieldSize: maxTextBytes + 1, fieldNameSize: 100, parts: 100, headerPairs: 100 }

const refuse = (why: string) => new TavrikError('BAD_REQUEST', why)
/** Whoever stops in the middle lets the rest of the request lie: ending it would end the connection before the answer. */
async function* withoutEnding(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  const source = chunks[Symbol.asyncIterator]()
  for (let next = await source.next(); !next.done; next = await source.next()) yield next.value
}

function openParser(contentType: string) {
  try {
    return new Busboy({ headers: { 'content-type': contentType }, limits, preservePath: true })
  } catch {
    throw refuse('Expected a form')
  }
}

/** Browsers write these three in names so. */
const readName = (name: string) => name.replace(/%22|%0D|%0A/gi, decodeURIComponent)

export async function* partsOf(chunks: AsyncIterable<Uint8Array>, contentType: string): AsyncGenerator<FormPart> {
  const parser = openParser(contentType)
  const parts = new PassThrough({ objectMode: true })
  let file: Readable | undefined
  parser.on('field', (name, text) => parts.write({ name, body: Readable.from([Buffer.from(text)]) }))
  parser.on('file', (name, body, fileName, _encoding, mimetype) => {
    // Whoever reads the file hears of it; nobody does when the next part is asked for.
    body.on('error', () => {})
    file = body
    parts.write({ name, fileName: readName(fileName), mimetype, body })
  })
  pipeline(withoutEnding(chunks), parser).then(
    () => parts.end(),
    () => {
      const error = refuse('The form ends too early')
      // The parser leaves whoever reads it waiting for ever.
      file?.destroy(error)
      parts.destroy(error)
    },
  )
  try {
    for await (const part of parts) {
      yield part
      part.body.resume()
    }
  } finally {
    parser.destroy()
  }
}

/** A plain field, or anything else that is short. */
export const textOf = async (body: AsyncIterable<Buffer>): Promise<string> =>
  (await readBytes(body, maxTextBytes, () => refuse('A field of the form is too long'))).toString()
