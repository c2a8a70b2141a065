/** What requests and answers look like on their way: JSON or MessagePack, and texts in the address. */
import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import { decode, encode } from '@msgpack/msgpack'
import { isPlainObject, partition } from 'es-toolkit'
import { checked } from '#contract/check'
import { packRows, rowsType } from '#shared/entries/rows'
import { TavrikError } from '#shared/errors/errors'
import { countLetters } from '#shared/text/count-letters'
import type { Descriptions, ParametersOf } from '#shared/utils/validate'
import { isPackedSafely, isWrittenSafely, maxDepth } from './structure'

const formats = ['application/json', 'application/msgpack']

const refuse = (why: string) => new TavrikError('API_VALIDATION_FAILED', why)

export async function readBody(incoming: IncomingMessage, maxBytes: number): Promise<unknown> {
  return parse(await readAll(incoming, maxBytes), incoming.headers) ?? {}
}

function parse(body: Buffer, { 'content-type': type = '', authorization }: IncomingHttpHeaders): unknown {
  if (body.length === 0) return {}
  const format = type.split(';')[0]?.trim().toLowerCase() ?? ''
  // Another site can make its visitors send plain texts and forms, which name nobody: nobody meant to ask this.
  if (!formats.includes(format) && !authorization) throw refuse(`The body must be ${formats.join(' or ')}`)
  try {
    if (format === 'application/msgpack') return asJson(unpack(body))
    if (!isWrittenSafely(body)) throw refuse(`The body has more than ${maxDepth} levels, or too many values`)
    const text = body.toString()
    // SQLite would end the text at a zero character.
    return JSON.parse(
      text,
      text.includes('\\u0000') ? (_, value) => (typeof value === 'string' ? withoutZeros(value) : value) : undefined,
    )
  } catch (error) {
    throw error instanceof TavrikError ? error : refuse('The body is neither JSON nor MessagePack')
  }
}

/** Of what comes from outside: bytes that are small and stand for something huge are refused before anything is made of them. */
export function unpack(bytes: Uint8Array, maxValues?: number): unknown {
  if (!isPackedSafely(bytes, maxValues)) throw refuse('This is no MessagePack, or is nested too deeply')
  return decode(bytes)
}

const withoutZeros = (text: string) => text.replaceAll('\0', '')

/** Requests hold what JSON can hold, whichever way they are written. */
function asJson(value: unknown): unknown {
  if (typeof value === 'string') return withoutZeros(value)
  if (typeof value !== 'object' || value === null) return value
  if (value instanceof Date) return value.toISOString()
  if (Array.isArray(value)) return value.map(asJson)
  if (Object.getPrototypeOf(value) !== Object.prototype) throw refuse('The body holds bytes')
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, asJson(inner)]))
}

/** Whoever still sends hears of no answer, and takes it for a lost connection: this much is read to its end first. */
const maxBytesBeforeRefusal = 100 * 1024 * 1024

async function readAll(incoming: IncomingMessage, maxBytes: number): Promise<Buffer> {
  const makeTooLongError = () => refuse(`The body has more than ${maxBytes} bytes`)
  const announced = Number(incoming.headers['content-length'] ?? 0)
  if (announced > maxBytes) {
    if (announced <= maxBytesBeforeRefusal) for await (const _ of incoming);
    throw makeTooLongError()
  }
  // Most are short and have come with their head.
  if (announced > 0 && incoming.complete && incoming.readableLength === announced) return incoming.read()
  const pieces: Buffer[] = []
  let length = 0
  for await (const piece of incoming) {
    pieces.push(piece)
    length += piece.length
    // Leaving in the middle ends the connection, which serves whoever sends on and on without telling how much.
    if (length > maxBytes) throw makeTooLongError()
  }
  return Buffer.concat(pieces)
}
/** Addresses hold texts only: reads each as the type that its description names, and checks them. */
export function readQuery<D extends Descriptions>(address: string, descriptions: D): ParametersOf<D> {
  const given = new URLSearchParams(/\?.*/.exec(address)?.[0])
  const values = Object.entries(descriptions).flatMap(([name, { type = [] }]) => {
    const texts = given.getAll(name)
    const types = [type].flat()
    const [first] = texts
    if (first === undefined) return []
    const isList = types.includes('array') && !(first === 'null' && types.includes('null'))
    return [[name, isList ? texts.flatMap(text => readMember(name, text) ?? []) : readValue(name, first, types)]]
  })
  return checked(Object.fromEntries(values), descriptions) as ParametersOf<D>
}

/** A list repeats its key for each member, or is one JSON text. */
const readMember = (name: string, text: string): unknown =>
  /^(?:[[{]|-?\d+$|null$)/.test(text) ? readValue(name, text, []) : text

function readValue(name: string, text: string, types: readonly string[]): unknown {
  if (text === 'null' && types.includes('null')) return null
  if (types.includes('string')) return text
  if (types.includes('number')) return text.trim() === '' ? Number.NaN : Number(text)
  try {
    return JSON.parse(text)
  } catch {
    throw new TavrikError('API_VALIDATION_FAILED', `${name} can't be read`)
  }
}

export function writeAnswer(answer: unknown, accept: string | undefined): Uint8Array<ArrayBuffer> | string {
  if (accept === 'application/msgpack') return encode(answer, { ignoreUndefined: true })
  if (accept !== rowsType) return JSON.stringify(answer)
  if (Array.isArray(answer)) return JSON.stringify({ packed: packRows(answer) })
  const { listEntries, ...rest } = answer as { listEntries: object[] }
  return JSON.stringify({ ...rest, packed: packRows(listEntries) })
}

/** An answer that another thread has written already. */
export class Written {
  readonly body: ReturnType<typeof writeAnswer>
  constructor(body: Written['body']) {
    this.body = body
  }
}

/** In characters. Node.js takes ten times as long to send a long text as to send its bytes; short ones go with their head. */
const maxTextLength = 10_000
const toBody = (written: Written['body']) =>
  typeof written === 'string' && written.length > maxTextLength ? Buffer.from(written) : written

/** Writing so many records, or so many letters of them, holds nobody up. */
const [recordsAtOnce, lettersAtOnce] = [500, 2_000_000]
const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null

/** Parts of a list, one after the other. */
function* divide(list: readonly unknown[]): Generator<unknown[]> {
  let part: unknown[] = []
  let letters = 0
  for (const each of list) {
    part.push(each)
    if (isRecord(each)) letters += countLetters(each)
    if (part.length < recordsAtOnce && letters < lettersAtOnce) continue
    yield part
    part = []
    letters = 0
  }
  if (part.length) yield part
}
const isLong = (value: unknown): value is unknown[] =>
  Array.isArray(value) && value.length > 1 && divide(value).next().value?.length !== value.length

function* writeLongList(list: readonly unknown[]): Generator<string> {
  let before = '['
  for (const part of divide(list)) {
    yield `${before}${JSON.stringify(part).slice(1, -1)}`
    before = ','
  }
  yield ']'
}
function* writeWithLists(answer: object): Generator<string> {
  const [lists, rest] = partition(Object.entries(answer), ([, value]) => isLong(value))
  const beginning = JSON.stringify(Object.fromEntries(rest)).slice(0, -1)
  yield beginning
  for (const [index, [name, list]] of lists.entries()) {
    yield `${index || beginning.length > 1 ? ',' : ''}${JSON.stringify(name)}:`
    yield* writeLongList(list)
  }
  yield '}'
}

/** To send more than this in one go holds up everybody. */
const maxBytesAtOnce = 8_000_000
function* cut(bytes: Uint8Array): Generator<Uint8Array> {
  const piece = maxBytesAtOnce / 8
  for (let at = 0; at < bytes.length; at += piece) yield bytes.subarray(at, at + piece)
}

/** Others have their turn before each piece. */
const streamOf = (pieces: Iterator<string | Uint8Array>) =>
  new ReadableStream<Uint8Array>({
    async pull(controller) {
      await new Promise(resolve => setImmediate(resolve))
      const { done, value } = pieces.next()
      if (done) controller.close()
      else controller.enqueue(typeof value === 'string' ? Buffer.from(value) : value)
    },
  })

/** In pieces where it holds long lists. */
export function writeJson(answer: unknown): Written['body'] | ReadableStream<Uint8Array> {
  if (isLong(answer)) return streamOf(writeLongList(answer))
  if (isPlainObject(answer) && Object.values(answer).some(isLong)) return streamOf(writeWithLists(answer))
  return toBody(JSON.stringify(answer))
}

/** Nothing is told by an empty answer. */
export function encoded(answer: unknown, accept: string | undefined, headers: Headers): Response {
  if (answer === undefined || answer === null) return new Response(null, { status: 204, headers })
  const isJson = accept !== 'application/msgpack' && accept !== rowsType
  headers.set('content-type', isJson ? 'application/json' : accept)
  if (answer instanceof Written) {
    const body = toBody(answer.body)
    const isHuge = typeof body !== 'string' && body.length > maxBytesAtOnce
    return new Response(isHuge ? streamOf(cut(body)) : body, { headers })
  }
  return new Response(isJson ? writeJson(answer) : toBody(writeAnswer(answer, accept)), { headers })
}
