/** What requests and answers look like on their way: JSON or MessagePack, and texts in the address. */
import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import { gzipSync } from 'node:zlib'
import { decode, encode } from '@msgpack/msgpack'
import { chunk, isPlainObject, partition } from 'es-toolkit'
import { checked } from '#contract/check'
import { packRows, rowsType } from '#shared/entries/rows'
import { TavrikError } from '#shared/errors/errors'
import { countLetters } from '#shared/text/count-letters'
import type { Descriptions, ParametersOf } from '#shared/utils/validate'
import { log } from '../log'
import { nextRound, type Work } from './pieces'
import { readBytes } from './read-bytes'
import { isPackedSafely, isWrittenSafely, maxDepth } from './structure'
import { countUnread } from './table'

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
  return readBytes(incoming, maxBytes, makeTooLongError)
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
const toBody = <Body extends Written['body'] | ReadableStream>(written: Body) =>
  typeof written === 'string' && written.length > maxTextLength ? Buffer.from(written) : written

/** Writing so many records, or so many letters of them, holds nobody up. */
const [recordsAtOnce, lettersAtOnce] = [500, 500_000]
const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null

/** Parts of a list, one after the other. */
export function* divide<T>(list: readonly T[]): Generator<T[]> {
  let part: T[] = []
  let letters = 0
  for (const each of list) {
    part.push(each)
    if (isRecord(each)) letters += countUnread(each) + countLetters(each)
    if (part.length < recordsAtOnce && letters < lettersAtOnce) continue
    yield part
    part = []
    letters = 0
  }
  if (part.length) yield part
}
/** What is made while it goes out: a list, a text, or a record, whose parts are its names and values. */
export class MadeInParts {
  readonly parts: Iterable<unknown> | AsyncIterable<unknown>
  readonly form: 'list' | 'text' | 'record'
  constructor(parts: MadeInParts['parts'], form: MadeInParts['form'] = 'list') {
    this.parts = parts
    this.form = form
  }
}
/** An answer, parts of which may be made while it goes out. */
export type Sendable<Answer> = Answer extends readonly unknown[]
  ? Answer
  : Answer extends object
    ? Answer | { [Name in keyof Answer]: Answer[Name] | MadeInParts }
    : Answer

const isLong = (value: unknown): boolean =>
  value instanceof MadeInParts ||
  (typeof value === 'string' && value.length > lettersAtOnce) ||
  (Array.isArray(value) && value.length > 1 && divide(value).next().value?.length !== value.length) ||
  (Array.isArray(value) && value.length === 1 && isLong(value[0])) ||
  holdsLong(value)
const holdsLong = (value: unknown): value is object => isPlainObject(value) && Object.values(value).some(isLong)

function* writeText(text: string): Generator<string> {
  for (let at = 0; at < text.length; at += lettersAtOnce)
    yield JSON.stringify(text.slice(at, at + lettersAtOnce)).slice(1, -1)
}

/** JSON, with a place to pause behind each piece. */
async function* writeInPieces(value: unknown): AsyncGenerator<string> {
  if (typeof value === 'string' || (value instanceof MadeInParts && value.form === 'text')) {
    yield '"'
    for await (const part of typeof value === 'string' ? [value] : value.parts) yield* writeText(part as string)
    yield '"'
  } else if (value instanceof MadeInParts && value.form === 'record') {
    let before = '{'
    for await (const [name, each] of value.parts as AsyncIterable<[string, unknown]>) {
      yield `${before}${JSON.stringify(name)}:`
      if (isLong(each)) yield* writeInPieces(each)
      else yield JSON.stringify(each)
      before = ','
    }
    yield before === '{' ? '{}' : '}'
  } else if (value instanceof MadeInParts || Array.isArray(value)) {
    let before = '['
    for await (const part of value instanceof MadeInParts ? value.parts : divide(value)) {
      const some = value instanceof MadeInParts ? [part] : (part as unknown[])
      yield before
      if (some.length === 1 && isLong(some[0])) yield* writeInPieces(some[0])
      else yield JSON.stringify(some).slice(1, -1)
      before = ','
    }
    yield before === '[' ? '[]' : ']'
  } else if (holdsLong(value)) {
    const [long, rest] = partition(Object.entries(value), ([, each]) => isLong(each))
    const beginning = JSON.stringify(Object.fromEntries(rest)).slice(0, -1)
    yield beginning
    for (const [index, [name, each]] of long.entries()) {
      yield `${index || beginning.length > 1 ? ',' : ''}${JSON.stringify(name)}:`
      yield* writeInPieces(each)
    }
    yield '}'
  }
}

/** To send more than this in one go holds up everybody. */
const maxBytesAtOnce = 8_000_000
function* cut(bytes: Uint8Array<ArrayBuffer>): Generator<Uint8Array<ArrayBuffer>> {
  const piece = maxBytesAtOnce / 8
  for (let at = 0; at < bytes.length; at += piece) yield bytes.subarray(at, at + piece)
}

/** In characters or bytes: small pieces go out together. */
const minPieceLength = 100_000

type Pieces = Iterator<string | Uint8Array<ArrayBuffer>> | AsyncIterator<string>
async function take(pieces: Pieces, work: Work): Promise<{ bytes: Buffer<ArrayBuffer>; isLast: boolean }> {
  const taken: Buffer<ArrayBuffer>[] = []
  let length = 0
  while (length < minPieceLength) {
    const { value, done } = await work(() => pieces.next())
    if (done) return { bytes: Buffer.concat(taken), isLast: true }
    taken.push(
      typeof value === 'string' ? Buffer.from(value) : Buffer.from(value.buffer, value.byteOffset, value.length),
    )
    length += value.length
  }
  return { bytes: taken.length === 1 ? (taken[0] as Buffer<ArrayBuffer>) : Buffer.concat(taken), isLast: false }
}

/**
 * Others have their turn before each piece, and the next one is made when its reader has taken the last. What fails in the
 * middle breaks the connection off, so that nobody takes a part for the whole.
 */
function streamOf(pieces: Pieces, work: Work, begun?: Buffer) {
  let waiting = begun
  return new ReadableStream<Uint8Array>({
    async pull(controller) {
      if (waiting) {
        controller.enqueue(waiting)
        waiting = undefined
        return
      }
      await nextRound()
      const { bytes, isLast } = await take(pieces, work).catch(error => {
        log('An answer that broke off', error)
        throw error
      })
      if (bytes.length) controller.enqueue(bytes)
      if (isLast) controller.close()
    },
    async cancel() {
      await pieces.return?.()
    },
  })
}

/** Node.js takes several times as long to turn a text of more than 60 kB into bytes as for the same in parts. */
const recordsInPart = 25
const isList = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > recordsInPart

function writeParts(answer: unknown): string[] {
  if (isList(answer)) {
    const parts = chunk(answer, recordsInPart).map(part => JSON.stringify(part).slice(1, -1))
    return [...parts.map((part, index) => (index ? ',' : '[') + part), ']']
  }
  if (!isPlainObject(answer) || !Object.values(answer).some(isList)) return [JSON.stringify(answer)]
  const [lists, others] = partition(Object.entries(answer), ([, value]) => isList(value))
  const beginning = JSON.stringify(Object.fromEntries(others)).slice(0, -1)
  const written = lists.flatMap(([name, list], index) => [
    `${index || beginning.length > 1 ? ',' : ''}${JSON.stringify(name)}:`,
    ...writeParts(list),
  ])
  return [beginning, ...written, '}']
}

const atOnce: Work = run => run()

/** What is long goes out while it is written. */
export async function writeJson(answer: unknown, work = atOnce): Promise<Written['body'] | ReadableStream<Uint8Array>> {
  if (isLong(answer)) {
    const pieces = writeInPieces(answer)
    const { bytes, isLast } = await take(pieces, work)
    return isLast ? bytes : streamOf(pieces, work, bytes)
  }
  const parts = writeParts(answer)
  return parts.length > 1 ? Buffer.concat(parts.map(part => Buffer.from(part))) : toBody(parts[0] ?? '')
}

/** In bytes. Packed as streams these would take several times as long; longer ones would hold others up. */
const [minBytesToPack, maxBytesToPack] = [1000, 200_000]
const acceptsGzip = /\bgzip\b(?!\s*;\s*q=0(?:\.0+)?\s*(?:,|$))/i

interface Encoded {
  body: Written['body'] | ReadableStream<Uint8Array> | null
  headers: Record<string, string>
}
function pack(body: Written['body'], encodings: string): Encoded {
  const length = Buffer.byteLength(body)
  // Known to be that short, it is packed by nobody.
  if (length < minBytesToPack) return { body, headers: { 'content-length': String(length) } }
  if (length > maxBytesToPack || !acceptsGzip.test(encodings)) return { body, headers: {} }
  return { body: gzipSync(body), headers: { 'content-encoding': 'gzip', vary: 'Accept-Encoding' } }
}

interface Recipient {
  accept?: string | undefined
  /** Absent where packing would only cost time. */
  encodings?: string | undefined
  work?: Work
}

export async function encodeAnswer(answer: unknown, { accept, encodings, work = atOnce }: Recipient): Promise<Encoded> {
  if (answer === undefined || answer === null) return { body: null, headers: {} }
  // MessagePack can't be written in parts.
  const isJson = accept !== rowsType && (accept !== 'application/msgpack' || isLong(answer))
  const type = { 'content-type': isJson ? 'application/json' : accept }
  const written =
    answer instanceof Written ? answer.body : isJson ? writeJson(answer, work) : writeAnswer(answer, accept)
  const body = toBody(await written)
  if (body instanceof ReadableStream) return { body, headers: type }
  const isHuge = typeof body !== 'string' && body.length > maxBytesAtOnce
  if (isHuge) return { body: streamOf(cut(body), work), headers: type }
  const packed = encodings === undefined ? { body, headers: {} } : pack(body, encodings)
  return { ...packed, headers: { ...type, ...packed.headers } }
}
